#include "shell/windows/web_page.h"

#include "base/log.h"
#include "base/record/json.h"
#include "shell/shell.h"
#include "shell/window_thread.h"
#include "shell/windows/desktop.h"

#include <shlwapi.h>

namespace shell {
namespace {

using platform::wide;

// What pages post: a number, which the answer brings back before its first blank, and the message itself.
struct Posted {
    int number = 0;
    JsonText message;
};
constexpr auto description(Of<Posted>) {
    return record("Posted", field<&Posted::number>(required), field<&Posted::message>(required));
}
constexpr std::string_view web_view = R"js((() => {
  const view = window.chrome.webview, asked = new Map();
  let last = 0;
  view.addEventListener("message", ({ data }) => {
    const blank = data.indexOf(" "), number = Number(data.slice(0, blank));
    asked.get(number)?.(data.slice(blank + 1));
    asked.delete(number);
  });
  const post = (message) => new Promise((answer) => {
    asked.set(++last, answer);
    view.postMessage([last, message]);
  });
  return { post, clear: true };
})())js";

}

WebPage::WebPage(Win32Desktop& desktop, HWND window, PageBridge& bridge, PageSettings settings)
    : desktop_(desktop),
      window_(window),
      bridge_(bridge),
      settings_(std::move(settings)),
      origin_(settings_.clear ? "http://overlays.localhost" : "http://app.localhost") {
    create();
}

WebPage::~WebPage() {
    if (controller_) controller_->Close();
}

void WebPage::create() {
    loading_ = true;
    desktop_.with_web_view([this, life = std::weak_ptr(life_)](ICoreWebView2Environment& web_view_program) {
        if (life.expired()) return;
        web_view_ = &web_view_program;
        if (settings_.composed) return create_composed(life);
        const auto take = [this, life](HRESULT outcome, ICoreWebView2Controller* made) {
            if (life.expired()) return made ? void(made->Close()) : void();
            if (made) return use(made);
            log_warning("[WINDOW] No page for {} yet: {:#x}", settings_.name,
                        static_cast<unsigned long>(outcome));
            desktop_.web_view_ended(web_view_.Get());  // nobody tells so who has no page there yet
            create_again_soon();
        };
        const HRESULT begun = web_view_->CreateCoreWebView2Controller(
            window_, callback<ICoreWebView2CreateCoreWebView2ControllerCompletedHandler>(take).Get());
        if (FAILED(begun)) take(begun, nullptr);
    });
}

void WebPage::create_composed(const std::weak_ptr<void>& life) {
    const auto take = [this, life](HRESULT, ICoreWebView2CompositionController* made) {
        if (life.expired()) return;
        composition_ = std::make_unique<Composition>(window_);
        if (const auto controller = made ? composition_->take(made) : nullptr) return use(controller.Get());
        log_warning("[WINDOW] {} cannot be composed", settings_.name);
        settings_.composed = false;
        create();
    };
    ComPtr<ICoreWebView2Environment3> newer;
    if (FAILED(web_view_.As(&newer))) return take(E_NOINTERFACE, nullptr);
    newer->CreateCoreWebView2CompositionController(
        window_, callback<ICoreWebView2CreateCoreWebView2CompositionControllerCompletedHandler>(take).Get());
}

bool WebPage::pass_on(UINT message, WPARAM first, LPARAM second) const {
    return composition_ && composition_->pass_on(message, first, second);
}

// A little later, so that one that always fails does not keep the machine busy.
void WebPage::create_again_soon() {
    on_window_thread(
        [this, life = std::weak_ptr(life_)] {
            if (!life.expired()) create();
        },
        std::chrono::seconds(1));
}

void WebPage::use(ICoreWebView2Controller* made) {
    controller_ = made;
    controller_->get_CoreWebView2(&view_);
    choose_settings();
    fit();
    set_zoom(zoom_);
    controller_->put_IsVisible(in_sight_);
    serve();
    hear();
    hear_keys();
    load();
}

void WebPage::choose_settings() {
    if (ComPtr<ICoreWebView2Controller2> newer; SUCCEEDED(controller_.As(&newer)))
        newer->put_DefaultBackgroundColor(
            settings_.clear ? COREWEBVIEW2_COLOR{} : COREWEBVIEW2_COLOR{.A = 255, .R = 5, .G = 5, .B = 5});
    ComPtr<ICoreWebView2Settings> switches;
    view_->get_Settings(&switches);
    switches->put_AreDevToolsEnabled(FALSE);
    switches->put_IsStatusBarEnabled(FALSE);
    switches->put_IsZoomControlEnabled(FALSE);
    switches->put_AreDefaultContextMenusEnabled(!settings_.clear);
    if (ComPtr<ICoreWebView2Settings3> newer; SUCCEEDED(switches.As(&newer)))
        newer->put_AreBrowserAcceleratorKeysEnabled(FALSE);  // Ctrl+R and Ctrl+P are the driver's
}

void WebPage::serve() {
    EventRegistrationToken token;
    view_->AddWebResourceRequestedFilter(wide(origin_ + "/*").c_str(), COREWEBVIEW2_WEB_RESOURCE_CONTEXT_ALL);
    view_->add_WebResourceRequested(
        callback<ICoreWebView2WebResourceRequestedEventHandler>(
            [this](ICoreWebView2*, ICoreWebView2WebResourceRequestedEventArgs* event) {
                ComPtr<ICoreWebView2WebResourceRequest> request;
                event->get_Request(&request);
                const std::string address = text_from([&](LPWSTR* text) { request->get_Uri(text); });
                event->put_Response(response_to(address).Get());
            })
            .Get(),
        &token);
    view_->add_NavigationStarting(
        callback<ICoreWebView2NavigationStartingEventHandler>(
            [this](ICoreWebView2*, ICoreWebView2NavigationStartingEventArgs* event) {
                const bool ours =
                    text_from([&](LPWSTR* text) { event->get_Uri(text); }).starts_with(origin_ + '/');
                event->put_Cancel(!ours);
                loading_ |= ours;
            })
            .Get(),
        &token);
    view_->add_NewWindowRequested(  // our own pages ask the program, which asks the user's browser
        callback<ICoreWebView2NewWindowRequestedEventHandler>(
            [](ICoreWebView2*, ICoreWebView2NewWindowRequestedEventArgs* event) { event->put_Handled(TRUE); })
            .Get(),
        &token);
}

void WebPage::hear() {
    EventRegistrationToken token;
    view_->add_ContentLoading(
        callback<ICoreWebView2ContentLoadingEventHandler>([this](auto*, auto*) { settings_.left(); }).Get(),
        &token);
    view_->add_NavigationCompleted(
        callback<ICoreWebView2NavigationCompletedEventHandler>([this](auto*, auto*) {
            loading_ = false;
        }).Get(),
        &token);
    view_->add_WebMessageReceived(
        callback<ICoreWebView2WebMessageReceivedEventHandler>(
            [this](ICoreWebView2* view, ICoreWebView2WebMessageReceivedEventArgs* event) {
                const auto posted =
                    from_json<Posted>(text_from([&](LPWSTR* text) { event->get_WebMessageAsJson(text); }));
                if (!posted) return;  // no page of ours writes so
                const auto deliver = [page = ComPtr<ICoreWebView2>(view),
                                      number = posted->number](const std::string& answer) {
                    page->PostWebMessageAsString(wide(fmt::format("{} {}", number, answer)).c_str());
                };
                bridge_.receive(posted->message.text, PageReply(deliver));
            })
            .Get(),
        &token);
    view_->add_ProcessFailed(
        callback<ICoreWebView2ProcessFailedEventHandler>([this](ICoreWebView2*,
                                                                ICoreWebView2ProcessFailedEventArgs* event) {
            COREWEBVIEW2_PROCESS_FAILED_KIND kind{};
            event->get_ProcessFailedKind(&kind);
            failed(kind);
        }).Get(),
        &token);
}

// The program's own window gets no keys while the page has them.
void WebPage::hear_keys() {
    EventRegistrationToken token;
    controller_->add_AcceleratorKeyPressed(
        callback<ICoreWebView2AcceleratorKeyPressedEventHandler>(
            [this](ICoreWebView2Controller*, ICoreWebView2AcceleratorKeyPressedEventArgs* event) {
                COREWEBVIEW2_KEY_EVENT_KIND kind{};
                UINT key = 0;
                event->get_KeyEventKind(&kind);
                event->get_VirtualKey(&key);
                const bool is_down = kind == COREWEBVIEW2_KEY_EVENT_KIND_KEY_DOWN
                                     || kind == COREWEBVIEW2_KEY_EVENT_KIND_SYSTEM_KEY_DOWN;
                if (is_down && settings_.pressed(key)) event->put_Handled(TRUE);
            })
            .Get(),
        &token);
}

void WebPage::load() {
    const std::string address = origin_ + settings_.path;
    // Only a page that comes after this has finished gets the scripts.
    view_->AddScriptToExecuteOnDocumentCreated(
        scripts().c_str(),
        callback<ICoreWebView2AddScriptToExecuteOnDocumentCreatedCompletedHandler>([page = view_, address](
                                                                                       HRESULT, LPCWSTR) {
            page->Navigate(wide(address).c_str());
        }).Get());
}

// The web view runs them in whatever it shows, and they hold what only our pages may know.
std::wstring WebPage::scripts() const {
    std::string all = fmt::format("if (window === top && location.origin === {}) {{\n", json_quoted(origin_));
    for (const std::string& script : bridge_.scripts(web_view)) all.append(script).append("\n;");
    return wide(all + "}");
}

ComPtr<ICoreWebView2WebResourceResponse> WebPage::response_to(const std::string& address) const {
    const ShellSettings& program = desktop_.settings();
    const std::string_view path = std::string_view(address).substr(origin_.size());
    const Asset* asset = program.pages->answer_to(path.substr(0, path.find_first_of("?#")));
    const auto content = asset ? unpack(*asset) : std::nullopt;
    ComPtr<ICoreWebView2WebResourceResponse> response;
    if (!content) {
        web_view_->CreateWebResourceResponse(nullptr, 404, L"The page is damaged", L"", &response);
        return response;
    }
    std::string headers = fmt::format("Content-Type: {}", content_type(asset->path));
    if (asset->path.ends_with(".html"))
        headers += "\r\nContent-Security-Policy: " + policy_for(program.page_policy, *program.pages, *asset);
    ComPtr<IStream> stream;
    stream.Attach(SHCreateMemStream(reinterpret_cast<const BYTE*>(content->data()),
                                    static_cast<UINT>(content->size())));
    web_view_->CreateWebResourceResponse(stream.Get(), 200, L"OK", wide(headers).c_str(), &response);
    return response;
}

void WebPage::failed(COREWEBVIEW2_PROCESS_FAILED_KIND kind) {
    if (kind == COREWEBVIEW2_PROCESS_FAILED_KIND_RENDER_PROCESS_UNRESPONSIVE) {
        log_warning("[WINDOW] The page of {} does not respond", settings_.name);
        return end_process();
    }
    const bool all_ended = kind == COREWEBVIEW2_PROCESS_FAILED_KIND_BROWSER_PROCESS_EXITED;
    if (!all_ended && kind != COREWEBVIEW2_PROCESS_FAILED_KIND_RENDER_PROCESS_EXITED)
        return;  // one that the web view starts again by itself
    log_warning("[WINDOW] The page of {} ended unexpectedly, loading it again", settings_.name);
    ++ends_;
    loading_ = true;
    if (all_ended) {
        controller_.Reset();
        view_.Reset();
        desktop_.web_view_ended(web_view_.Get());
    }
    if (settings_.crashed) return settings_.crashed();
    if (all_ended) return create_again_soon();
    on_window_thread([page = view_] { page->Reload(); }, std::chrono::seconds(1));
}

void WebPage::fit() {
    if (!controller_) return;
    RECT area;
    GetClientRect(window_, &area);
    controller_->put_Bounds(area);
}

void WebPage::window_moved() {
    if (controller_) controller_->NotifyParentWindowPositionChanged();
}

void WebPage::show(bool in_sight) {
    if (std::exchange(in_sight_, in_sight) != in_sight && controller_) controller_->put_IsVisible(in_sight);
}

void WebPage::focus() {
    if (controller_) controller_->MoveFocus(COREWEBVIEW2_MOVE_FOCUS_REASON_PROGRAMMATIC);
}

void WebPage::edit(std::string_view command) {
    const std::string call = fmt::format(R"({{"type":"keyDown","commands":["{}"]}})", command);
    if (view_) view_->CallDevToolsProtocolMethod(L"Input.dispatchKeyEvent", wide(call).c_str(), nullptr);
}

void WebPage::set_zoom(double factor) {
    zoom_ = factor;
    if (controller_) controller_->put_ZoomFactor(factor);
}

void WebPage::end_process() {
    if (!view_) return;
    view_->CallDevToolsProtocolMethod(L"Page.crash", L"{}", nullptr);
    // A page may hang so that it does not even hear this. Then its process ends with the last page in it.
    on_window_thread(
        [this, life = std::weak_ptr(life_), ends = ends_] {
            if (life.expired() || ends != ends_ || !controller_) return;
            ++ends_;
            if (settings_.crashed) return settings_.crashed();
            controller_->Close();
            controller_.Reset();
            view_.Reset();
            create();
        },
        std::chrono::seconds(3));
}

}
