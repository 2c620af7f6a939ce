#pragma once
#include "shell/linux/gobject.h"
#include "shell/linux/toolkit.h"
#include "shell/window.h"

namespace shell {

class LinuxDesktop;

// Where a window's page runs.
struct PageHost {
    WebKitWebContext* context;
    WebKitSettings* settings;
    WebKitWebView* neighbour = nullptr;  // whose process the page shares
    bool driven_by_test = false;
};

class LinuxWindow : public Window {
public:
    LinuxWindow(const WindowSettings& settings, const PageHost& host, LinuxDesktop& desktop, Hear hear);
    ~LinuxWindow() override;

    [[nodiscard]] GtkWindow* frame() const { return frame_; }
    [[nodiscard]] WebKitWebView* view() const { return view_; }

    void show() override;
    void hide() override;
    void bring_to_front() override;
    [[nodiscard]] bool visible() const override;
    [[nodiscard]] WindowState state() const override;
    void toggle_maximise() override;

    void move_to(Point position) override;
    void resize(Size size) override;
    void start_drag() override;
    [[nodiscard]] Point position() const override;
    [[nodiscard]] Size size() const override;
    [[nodiscard]] Point inner_position() const override;
    [[nodiscard]] Size outer_size() const override;
    [[nodiscard]] double scale_factor() const override;

    void let_clicks_through(bool through) override;
    void set_opacity(Opacity opacity) override;
    void show_nothing(bool nothing) override;

    void pop_up(const MenuEntry& menu) override;
    void edit(EditCommand command) override;
    void set_zoom(double factor) override;
    [[nodiscard]] bool is_loading() const override;
    void restart_page() override;

private:
    void draw_menu_bar(const MenuEntry* menu) override;

    LinuxDesktop& desktop_;
    std::function<void()> shown_, closing_, crashed_;
    WebKitUserContentManager* manager_;
    GtkWindow* frame_;
    WebKitWebView* view_;
    std::optional<Point> wanted_position_;
    Opacity opacity_;
    Owned<GtkWidget> popup_, menu_bar_;
    Owned<GtkAccelGroup> menu_keys_;
};

}
