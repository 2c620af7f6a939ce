#pragma once
#include "shell/window.h"
#include "shell/windows/menu.h"
#include "shell/windows/web_page.h"

#include <optional>

namespace shell {

class Win32Window : public Window {
public:
    Win32Window(const WindowSettings& settings, Win32Desktop& desktop, Hear hear);
    ~Win32Window() override;

    [[nodiscard]] HWND frame() const { return frame_; }
    [[nodiscard]] WebPage& web_page() const { return *web_page_; }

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
    void set_opacity(Opacity) override {}  // its page draws itself as clear as the settings want it
    void show_nothing(bool) override {}    // Windows always mixes see-through windows in

    void pop_up(const MenuEntry& menu) override;
    void edit(EditCommand command) override;
    void set_zoom(double factor) override { web_page_->set_zoom(factor); }
    [[nodiscard]] bool is_loading() const override { return web_page_->is_loading(); }
    void restart_page() override { web_page_->end_process(); }

private:
    void draw_menu_bar(const MenuEntry* menu) override;
    static LRESULT CALLBACK handle(HWND frame, UINT message, WPARAM first, LPARAM second);
    LRESULT hear(UINT message, WPARAM first, LPARAM second);
    void create_frame();
    void place_changed();
    void fit_page();
    void pull_into_sight();
    void limit_size(MINMAXINFO& limits) const;
    void follow_scale(const RECT& proposed);
    void follow_theme() const;
    void look_whether_in_sight();
    [[nodiscard]] SIZE frame_size(Size page) const;
    [[nodiscard]] bool is_overlay() const { return settings_.kind == WindowSettings::Kind::overlay; }

    Win32Desktop& desktop_;
    WindowSettings settings_;
    HWND frame_ = nullptr;
    HWND ground_ = nullptr;  // a child that fills the frame, and holds the page
    std::unique_ptr<WebPage> web_page_;
    std::unique_ptr<DrawnMenu> menu_bar_;
    Size size_;     // of the page, as it was asked for last
    RECT place_{};  // of the frame in pixels; while it is minimised, where it will be again
};

}
