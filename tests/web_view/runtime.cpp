// Stands in for the web view of Windows under Wine, which has none. Microsoft's own loader takes it for the
// real one: it lies as EBWebView\x64\EmbeddedBrowserWebView.dll in the folder that
// WEBVIEW2_BROWSER_EXECUTABLE_FOLDER names. Every page is shown by a Chromium outside of Wine, where tests
// can look at it and touch it; DEVTOOLS tells where (see devtools.h). The program's own windows stay empty.
//
// What it does not do is refused with E_NOTIMPL. The real one has been seen by nobody here.
#include "devtools.h"
#include "object.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <cwchar>
#include <optional>
#include <string>
#include <vector>

namespace {

using Json = DevTools::Json;

std::wstring wide(const std::string& text) {
    std::wstring wide(text.size(), L'\0');  // never longer
    wide.resize(static_cast<std::size_t>(
        MultiByteToWideChar(CP_UTF8, 0, text.data(), int(text.size()), wide.data(), int(wide.size()))));
    return wide;
}

std::string utf8(const wchar_t* text) {
    const int length = int(std::wcslen(text));
    std::string narrow(static_cast<std::size_t>(length) * 3, '\0');
    narrow.resize(static_cast<std::size_t>(
        WideCharToMultiByte(CP_UTF8, 0, text, length, narrow.data(), int(narrow.size()), nullptr, nullptr)));
    return narrow;
}

HRESULT hand_out_text(const std::string& text, LPWSTR* out) {
    const std::wstring wide_text = wide(text);
    *out = static_cast<LPWSTR>(CoTaskMemAlloc((wide_text.size() + 1) * sizeof(wchar_t)));
    std::wmemcpy(*out, wide_text.c_str(), wide_text.size() + 1);
    return S_OK;
}

std::string base64(const std::string& bytes) {
    constexpr char letters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    for (std::size_t at = 0; at < bytes.size(); at += 3) {
        std::uint32_t three = 0;
        for (std::size_t i = 0; i < 3; ++i)
            three = three << 8 | (at + i < bytes.size() ? static_cast<unsigned char>(bytes[at + i]) : 0U);
        for (int i = 0; i < 4; ++i) text += letters[three >> (18 - 6 * i) & 63];
    }
    for (std::size_t rest = bytes.size() % 3; rest % 3; ++rest) text[text.size() - 3 + rest] = '=';
    return text;
}

std::string read_all(IStream* stream) {
    std::string bytes;
    std::array<char, 1 << 16> piece{};
    for (ULONG size = 0; stream->lpVtbl->Read(stream, piece.data(), piece.size(), &size) >= 0 && size;)
        bytes.append(piece.data(), size);
    return bytes;
}

// Requests of a page that the program answers itself

struct Request : Object<Request, ICoreWebView2WebResourceRequest, IID_ICoreWebView2WebResourceRequest> {
    std::string address, method;

    static void fill(Table& table) {
        table.get_Uri = function<&Request::get_address>;
        table.get_Method = function<&Request::get_method>;
    }
    HRESULT get_address(LPWSTR* out) { return hand_out_text(address, out); }
    HRESULT get_method(LPWSTR* out) { return hand_out_text(method, out); }
};

struct Response : Object<Response, ICoreWebView2WebResourceResponse, IID_ICoreWebView2WebResourceResponse> {
    Kept<IStream> content;
    int status = 200;
    std::string headers;  // "Content-Type: text/html\r\nCache-Control: no-store"

    static void fill(Table&) {}
    Json as_devtools_wants() const {
        Json list = Json::array();
        for (std::size_t at = 0, end = 0; at < headers.size(); at = end + 1) {
            end = std::min(headers.find('\n', at), headers.size());
            const std::string line = headers.substr(at, end - at - (end > at && headers[end - 1] == '\r'));
            if (const auto colon = line.find(": "); colon != std::string::npos)
                list.push_back({{"name", line.substr(0, colon)}, {"value", line.substr(colon + 2)}});
        }
        return {{"responseCode", status},
                {"responseHeaders", list},
                {"body", base64(content ? read_all(content.get()) : "")}};
    }
};

struct ResourceRequested : Object<ResourceRequested, ICoreWebView2WebResourceRequestedEventArgs,
                                  IID_ICoreWebView2WebResourceRequestedEventArgs> {
    Kept<Request> request{new Request};
    Kept<Response> response;

    static void fill(Table& table) {
        table.get_Request = function<&ResourceRequested::get_request>;
        table.put_Response = function<&ResourceRequested::put_response>;
    }
    HRESULT get_request(ICoreWebView2WebResourceRequest** out) { return hand_out(request.get(), out); }
    HRESULT put_response(ICoreWebView2WebResourceResponse* ours) {
        response = Kept(static_cast<Response*>(ours));
        return S_OK;
    }
};

// What else a page does

struct MessageReceived : Object<MessageReceived, ICoreWebView2WebMessageReceivedEventArgs,
                                IID_ICoreWebView2WebMessageReceivedEventArgs> {
    std::string source, json;

    static void fill(Table& table) {
        table.get_Source = function<&MessageReceived::get_source>;
        table.get_WebMessageAsJson = function<&MessageReceived::get_json>;
        table.TryGetWebMessageAsString = function<&MessageReceived::get_text>;
    }
    HRESULT get_source(LPWSTR* out) { return hand_out_text(source, out); }
    HRESULT get_json(LPWSTR* out) { return hand_out_text(json, out); }
    HRESULT get_text(LPWSTR* out) {
        const Json message = Json::parse(json);
        return message.is_string() ? hand_out_text(message.get<std::string>(), out) : E_INVALIDARG;
    }
};

struct NavigationStarting : Object<NavigationStarting, ICoreWebView2NavigationStartingEventArgs,
                                   IID_ICoreWebView2NavigationStartingEventArgs> {
    std::string address;
    BOOL cancelled = FALSE;

    static void fill(Table& table) {
        table.get_Uri = function<&NavigationStarting::get_address>;
        table.put_Cancel = function<&NavigationStarting::cancel>;
    }
    HRESULT get_address(LPWSTR* out) { return hand_out_text(address, out); }
    HRESULT cancel(BOOL wanted) {
        cancelled = wanted;
        return S_OK;
    }
};

struct ProcessFailed
    : Object<ProcessFailed, ICoreWebView2ProcessFailedEventArgs, IID_ICoreWebView2ProcessFailedEventArgs> {
    static void fill(Table& table) { table.get_ProcessFailedKind = function<&ProcessFailed::get_kind>; }
    HRESULT get_kind(COREWEBVIEW2_PROCESS_FAILED_KIND* kind) {
        *kind = COREWEBVIEW2_PROCESS_FAILED_KIND_RENDER_PROCESS_EXITED;
        return S_OK;
    }
};

struct ContentLoading
    : Object<ContentLoading, ICoreWebView2ContentLoadingEventArgs, IID_ICoreWebView2ContentLoadingEventArgs> {
    static void fill(Table&) {}
};

struct NavigationCompleted : Object<NavigationCompleted, ICoreWebView2NavigationCompletedEventArgs,
                                    IID_ICoreWebView2NavigationCompletedEventArgs> {
    static void fill(Table&) {}
};

// Takes every switch; none has an effect here.
struct Settings : Object<Settings, ICoreWebView2Settings, IID_ICoreWebView2Settings> {
    static void fill(Table& table) {
        table.put_AreDevToolsEnabled = table.put_AreDefaultContextMenusEnabled =
            table.put_IsStatusBarEnabled = table.put_IsZoomControlEnabled = table.put_AreHostObjectsAllowed =
                table.put_IsBuiltInErrorPageEnabled = function<&Settings::take>;
    }
    HRESULT take(BOOL) { return S_OK; }
};

// What a real web view gives every page before any script runs. Chromium itself takes each page for a visible
// one.
constexpr const char* page_side = R"js((() => {
  const [post, view] = [window.postToProgram, new EventTarget()];
  delete window.postToProgram;
  view.postMessage = (message) => post(JSON.stringify(message));
  (window.chrome ??= {}).webview = view;
  Object.defineProperty(document, "hidden", { get: () => view.hidden });
  Object.defineProperty(document, "visibilityState", { get: () => (view.hidden ? "hidden" : "visible") });
})())js";

struct View : Object<View, ICoreWebView2, IID_ICoreWebView2> {
    View(std::shared_ptr<DevTools> tools, std::string page, std::string its_session)
        : browser(std::move(tools)), target(std::move(page)), session(std::move(its_session)) {
        browser->listen(session, [this](const std::string& event, const Json& told) { hear(event, told); });
        ask("Page.enable");
        ask("Runtime.enable");
        ask("Inspector.enable");
        ask("Runtime.addBinding", {{"name", "postToProgram"}});
        choose_requests();
    }
    void prepare_page(DevTools::Answer done) const {
        ask("Page.addScriptToEvaluateOnNewDocument", {{"source", page_side}}, std::move(done));
    }
    void show(bool now) {
        visible = now;
        ask("Runtime.evaluate",
            {{"expression", std::string("if (window.chrome?.webview) { chrome.webview.hidden = ")
                                + (visible ? "false" : "true")
                                + "; document.dispatchEvent(new Event('visibilitychange')) }"}});
    }
    ~View() { close(); }

    static void fill(Table& table) {
        table.get_Settings = function<&View::get_settings>;
        table.get_Source = function<&View::get_source>;
        table.Navigate = function<&View::navigate>;
        table.Reload = function<&View::reload>;
        table.AddScriptToExecuteOnDocumentCreated = function<&View::add_script>;
        table.ExecuteScript = function<&View::run_script>;
        table.PostWebMessageAsString = function<&View::post>;
        table.CallDevToolsProtocolMethod = function<&View::call_devtools>;
        table.AddWebResourceRequestedFilter = function<&View::add_filter>;
        table.add_WebResourceRequested = listen<&View::requests>;
        table.add_WebMessageReceived = listen<&View::messages>;
        table.add_NavigationStarting = listen<&View::navigations>;
        table.add_ContentLoading = listen<&View::arrivals>;
        table.add_NavigationCompleted = listen<&View::completions>;
        table.add_ProcessFailed = listen<&View::failures>;
        table.add_NewWindowRequested = ignore;  // Chromium keeps those from opening
    }

    void ask(const char* method, Json parameters = Json::object(), DevTools::Answer answer = {}) const {
        browser->call(session, method, std::move(parameters), std::move(answer));
    }
    void close() {
        if (std::exchange(closed, true)) return;
        browser->forget(session);
        browser->call("", "Target.closeTarget", {{"targetId", target}});
    }

private:
    static HRESULT ignore(ICoreWebView2*, ICoreWebView2NewWindowRequestedEventHandler*,
                          EventRegistrationToken*) {
        return S_OK;
    }
    template <auto listeners, class Handler>
    static HRESULT listen(ICoreWebView2* self, Handler* handler, EventRegistrationToken* token) {
        return (static_cast<View*>(self)->*listeners).add(handler, token);
    }

    HRESULT get_settings(ICoreWebView2Settings** out) { return hand_out(settings.get(), out); }
    HRESULT get_source(LPWSTR* out) { return hand_out_text(source, out); }
    HRESULT navigate(LPCWSTR address) {
        ask("Page.navigate", {{"url", utf8(address)}});
        return S_OK;
    }
    HRESULT reload() {
        ask("Page.reload");
        return S_OK;
    }
    HRESULT add_script(LPCWSTR text,
                       ICoreWebView2AddScriptToExecuteOnDocumentCreatedCompletedHandler* handler) {
        ask("Page.addScriptToEvaluateOnNewDocument", {{"source", utf8(text)}},
            [handler = Kept(handler)](const Json& result) {
                if (handler)
                    handler->lpVtbl->Invoke(handler.get(), S_OK,
                                            wide(result.value("identifier", "")).c_str());
            });
        return S_OK;
    }
    HRESULT run_script(LPCWSTR text, ICoreWebView2ExecuteScriptCompletedHandler* handler) {
        ask("Runtime.evaluate", {{"expression", utf8(text)}, {"returnByValue", true}},
            [handler = Kept(handler)](const Json& answer) {
                if (!handler) return;
                const Json value =
                    answer.contains("exceptionDetails") ? Json() : answer["result"].value("value", Json());
                handler->lpVtbl->Invoke(handler.get(), S_OK, wide(value.dump()).c_str());
            });
        return S_OK;
    }
    HRESULT post(LPCWSTR text) {
        ask("Runtime.evaluate",
            {{"expression", "chrome.webview.dispatchEvent(new MessageEvent('message', {data: "
                                + Json(utf8(text)).dump() + "}))"}});
        return S_OK;
    }
    HRESULT call_devtools(LPCWSTR method, LPCWSTR parameters,
                          ICoreWebView2CallDevToolsProtocolMethodCompletedHandler* handler) {
        ask(utf8(method).c_str(), Json::parse(utf8(parameters)),
            [handler = Kept(handler)](const Json& result) {
                if (handler) handler->lpVtbl->Invoke(handler.get(), S_OK, wide(result.dump()).c_str());
            });
        return S_OK;
    }
    HRESULT add_filter(LPCWSTR addresses, COREWEBVIEW2_WEB_RESOURCE_CONTEXT) {
        answered_addresses.push_back(utf8(addresses));
        choose_requests();
        return S_OK;
    }
    // Those that the program answers, and every page, which it may refuse
    void choose_requests() const {
        Json patterns{{{"urlPattern", "*"}, {"resourceType", "Document"}}};
        for (const std::string& addresses : answered_addresses)
            patterns.push_back({{"urlPattern", addresses}});
        ask("Fetch.enable", {{"patterns", patterns}});
    }

    void hear(const std::string& event, const Json& told) {
        if (event == "Fetch.requestPaused") return answer_request(told);
        if (event == "Runtime.bindingCalled" && told["name"] == "postToProgram") {
            const Kept message(new MessageReceived);
            message->source = source;
            message->json = told["payload"];
            messages.tell(this, message.get());
        }
        if (event == "Page.frameNavigated" && !told["frame"].contains("parentId")) {
            source = told["frame"]["url"].get<std::string>();
            show(visible);
            arrivals.tell(this, Kept(new ContentLoading).get());
        }
        if (event == "Page.loadEventFired") completions.tell(this, Kept(new NavigationCompleted).get());
        if (event == "Inspector.targetCrashed") failures.tell(this, Kept(new ProcessFailed).get());
    }

    void answer_request(const Json& told) {
        const Json& asked = told["request"];
        const Json which{{"requestId", told["requestId"]}};
        if (told["resourceType"] == "Document") {
            const Kept navigation(new NavigationStarting);
            navigation->address = asked["url"];
            navigations.tell(this, navigation.get());
            if (navigation->cancelled) {
                Json refusal = which;
                refusal["errorReason"] = "Aborted";
                return ask("Fetch.failRequest", refusal);
            }
        }
        const Kept event(new ResourceRequested);
        event->request->address = asked["url"];
        event->request->method = asked["method"];
        requests.tell(this, event.get());
        if (!event->response) return ask("Fetch.continueRequest", which);
        Json answer = event->response->as_devtools_wants();
        answer.update(which);
        ask("Fetch.fulfillRequest", answer);
    }

    std::shared_ptr<DevTools> browser;
    std::string target, session, source = "about:blank";
    bool closed = false, visible = true;
    std::vector<std::string> answered_addresses;
    Kept<Settings> settings{new Settings};
    Listeners<ICoreWebView2WebResourceRequestedEventHandler> requests;
    Listeners<ICoreWebView2WebMessageReceivedEventHandler> messages;
    Listeners<ICoreWebView2NavigationStartingEventHandler> navigations;
    Listeners<ICoreWebView2ContentLoadingEventHandler> arrivals;
    Listeners<ICoreWebView2NavigationCompletedEventHandler> completions;
    Listeners<ICoreWebView2ProcessFailedEventHandler> failures;
};

struct Controller : Object<Controller, ICoreWebView2Controller2, IID_ICoreWebView2Controller2,
                           IID_ICoreWebView2Controller> {
    Kept<View> view;
    HWND parent = nullptr;
    RECT area{};
    double zoom = 1;

    static void fill(Table& table) {
        table.get_CoreWebView2 = function<&Controller::get_view>;
        table.put_Bounds = function<&Controller::put_bounds>;
        table.put_DefaultBackgroundColor = function<&Controller::put_background>;
        table.put_IsVisible = function<&Controller::put_visible>;
        table.NotifyParentWindowPositionChanged = function<&Controller::parent_moved>;
        table.put_ZoomFactor = function<&Controller::put_zoom>;
        table.MoveFocus = function<&Controller::move_focus>;
        table.Close = function<&Controller::close>;
    }
    HRESULT get_view(ICoreWebView2** out) { return hand_out(view.get(), out); }
    HRESULT put_bounds(RECT bounds) {
        area = bounds;
        view->ask("Emulation.setDeviceMetricsOverride",
                  {{"width", std::lround((area.right - area.left) / zoom)},
                   {"height", std::lround((area.bottom - area.top) / zoom)},
                   {"deviceScaleFactor", GetDpiForWindow(parent) / 96.0 * zoom},
                   {"mobile", false}});
        return S_OK;
    }
    HRESULT put_background(COREWEBVIEW2_COLOR colour) {
        view->ask("Emulation.setDefaultBackgroundColorOverride",
                  {{"color", {{"r", colour.R}, {"g", colour.G}, {"b", colour.B}, {"a", colour.A / 255.0}}}});
        return S_OK;
    }
    HRESULT put_visible(BOOL visible) {
        view->show(visible);
        return S_OK;
    }
    HRESULT put_zoom(double factor) {
        zoom = factor;
        return put_bounds(area);
    }
    HRESULT move_focus(COREWEBVIEW2_MOVE_FOCUS_REASON) { return S_OK; }
    HRESULT parent_moved() { return S_OK; }
    HRESULT close() {
        view->close();
        return S_OK;
    }
};

struct Environment : Object<Environment, ICoreWebView2Environment, IID_ICoreWebView2Environment> {
    std::shared_ptr<DevTools> browser;

    static void fill(Table& table) {
        table.CreateCoreWebView2Controller = function<&Environment::create_controller>;
        table.CreateWebResourceResponse = function<&Environment::create_response>;
        table.get_BrowserVersionString = function<&Environment::get_version>;
    }
    HRESULT create_controller(HWND parent,
                              ICoreWebView2CreateCoreWebView2ControllerCompletedHandler* handler) {
        const auto hand_over = [browser = browser, parent, handler = Kept(handler)](const std::string& page,
                                                                                    const Json& attached) {
            const Kept controller(new Controller);
            controller->parent = parent;
            controller->view = Kept(new View(browser, page, attached["sessionId"]));
            controller->view->prepare_page([controller, handler](const Json&) {
                handler->lpVtbl->Invoke(handler.get(), S_OK,
                                        reinterpret_cast<ICoreWebView2Controller*>(controller.get()));
            });
        };
        browser->call("", "Target.createTarget", {{"url", "about:blank"}},
                      [browser = browser, hand_over](const Json& made) {
                          const std::string page = made["targetId"];
                          browser->call("", "Target.attachToTarget", {{"targetId", page}, {"flatten", true}},
                                        [=](const Json& attached) { hand_over(page, attached); });
                      });
        return S_OK;
    }
    HRESULT create_response(IStream* content, int status, LPCWSTR, LPCWSTR headers,
                            ICoreWebView2WebResourceResponse** out) {
        const Kept response(new Response);
        response->content = Kept(content);
        response->status = status;
        response->headers = utf8(headers);
        return hand_out(response.get(), out);
    }
    HRESULT get_version(LPWSTR* out) { return hand_out_text("999.0.0.0", out); }
};

}

// The one function that the loader looks for
extern "C" __declspec(dllexport) HRESULT CreateWebViewEnvironmentWithOptionsInternal(
    bool, int, PCWSTR, IUnknown*, ICoreWebView2CreateCoreWebView2EnvironmentCompletedHandler* handler) {
    const wchar_t* address = _wgetenv(L"DEVTOOLS");
    auto browser = address ? DevTools::connect(address) : nullptr;
    if (!browser) return HRESULT_FROM_WIN32(ERROR_CONNECTION_REFUSED);
    const Kept environment(new Environment);
    environment->browser = browser;
    browser->call("", "Browser.getVersion", Json::object(),
                  [environment, handler = Kept(handler)](const Json&) {
                      handler->lpVtbl->Invoke(handler.get(), S_OK, environment.get());
                  });
    return S_OK;
}
