#pragma once
#include "shell/window.h"
#include "shell/windows/com_object.h"
#include "shell/windows/composition.h"

#include <WebView2.h>

#include <functional>
#include <memory>
#include <string>

namespace shell {

class Win32Desktop;

struct PageSettings {
    std::string name;                           // for the log
    std::string path;                           // among the program's pages
    bool clear;                                 // see-through where it draws nothing
    bool composed;                              // its window draws it, see composition.h
    std::function<void()> left;                 // its page goes, and another one may come
    std::function<bool(unsigned key)> pressed;  // one that might mean something in a menu; true: it did
    std::function<void()> crashed;              // null: it is loaded again
};

// The web view that fills a window, and the page in it. It comes a little later than the window.
class WebPage {
public:
    WebPage(Win32Desktop& desktop, HWND window, PageBridge& bridge, PageSettings settings);
    ~WebPage();
    WebPage(const WebPage&) = delete;
    WebPage& operator=(const WebPage&) = delete;

    bool pass_on(UINT message, WPARAM first, LPARAM second) const;  // true: it was for the page
    void fit();  // into its window, as large as that is now
    void window_moved();
    void show(bool in_sight);  // otherwise it sleeps
    void focus();
    void edit(std::string_view command);  // what is selected
    void set_zoom(double factor);
    [[nodiscard]] bool is_loading() const { return loading_; }
    void end_process();  // whoever lived in it is loaded again
    [[nodiscard]] ICoreWebView2* view() const { return view_.Get(); }

private:
    void create();
    void create_composed(const std::weak_ptr<void>& life);
    void use(ICoreWebView2Controller* made);
    void choose_settings();
    void serve();
    void hear();
    void hear_keys();
    void load();
    void failed(COREWEBVIEW2_PROCESS_FAILED_KIND kind);
    void create_again_soon();
    [[nodiscard]] std::wstring scripts() const;
    [[nodiscard]] ComPtr<ICoreWebView2WebResourceResponse> response_to(const std::string& address) const;

    Win32Desktop& desktop_;
    HWND window_;
    PageBridge& bridge_;
    PageSettings settings_;
    // A secure context that needs no certificate. No request for it leaves the program. Pages of one origin
    // share a process: all overlays have one, which the main page cannot hold up.
    std::string origin_;
    ComPtr<ICoreWebView2Environment> web_view_;
    std::unique_ptr<Composition> composition_;
    ComPtr<ICoreWebView2Controller> controller_;
    ComPtr<ICoreWebView2> view_;
    bool loading_ = true, in_sight_ = false;
    double zoom_ = 1;
    unsigned ends_ = 0;                                      // of its process, so far
    std::shared_ptr<void> life_ = std::make_shared<char>();  // for answers that come when the page has gone
};

}
