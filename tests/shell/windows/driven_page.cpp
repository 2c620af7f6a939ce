#include "shell/driven_page.h"

#include "base/record/json.h"
#include "shell/windows/window.h"

#include <nlohmann/json.hpp>

namespace {

ICoreWebView2* view(shell::Window& window) {
    return static_cast<shell::Win32Window&>(window).web_page().view();
}

void call(shell::Window& window, const wchar_t* method, const std::string& parameters,
          std::function<void(const std::string&)> answer) {
    view(window)->CallDevToolsProtocolMethod(
        method, platform::wide(parameters).c_str(),
        shell::callback<ICoreWebView2CallDevToolsProtocolMethodCompletedHandler>([answer = std::move(answer)](
                                                                                     HRESULT, LPCWSTR told) {
            answer(platform::narrow(told ? told : L""));
        }).Get());
}

}

void turn_event_loop() {
    MSG message;
    if (!PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) return Sleep(1);
    TranslateMessage(&message);
    DispatchMessageW(&message);
}

void run_in_page(shell::Window& window, const std::string& script, std::function<void(std::string)> answer) {
    if (!view(window)) return answer("there is no page");
    const std::string body = json_quoted("(async () => {" + script + "\n})()");
    call(window, L"Runtime.evaluate",
         fmt::format(R"({{"expression":{},"awaitPromise":true,"returnByValue":true}})", body),
         [answer = std::move(answer)](const std::string& told) {
             const auto result = nlohmann::json::parse(told, nullptr, false);
             if (!result.contains("result")) return answer("the page is gone");
             const auto& value = result["result"];
             if (result.contains("exceptionDetails"))
                 return answer("thrown: " + value.value("description", value.value("value", "")));
             answer(value.contains("value") ? value["value"].dump() : "undefined");
         });
}

void reload_page(shell::Window& window) { view(window)->Reload(); }
void end_page_process(shell::Window& window) { window.restart_page(); }
