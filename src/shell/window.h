#pragma once
#include "base/record/describe.h"
#include "shell/page_bridge.h"
#include "shell/page_objects.h"
#include "shell/see_through.h"
#include "shell/toolkit.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace shell {

// Positions and sizes are in points, as the desktop scales them.
struct Point {
    double x = 0, y = 0;

    bool operator==(const Point&) const = default;
};
constexpr auto description(Of<Point>) {
    return record("Point", field<&Point::x>(required), field<&Point::y>(required));
}
struct Size {
    double width = 0, height = 0;

    bool operator==(const Size&) const = default;
};
constexpr auto description(Of<Size>) {
    return record("Size", field<&Size::width>(required), field<&Size::height>(required));
}

struct Monitor {
    std::string name;
    Point position;
    Size size;
    double scale_factor = 1;  // pixels for each point
};
constexpr auto description(Of<Monitor>) {
    return record("Monitor", field<&Monitor::name>(), field<&Monitor::position>(), field<&Monitor::size>(),
                  field<&Monitor::scale_factor>());
}
[[nodiscard]] std::vector<Monitor> monitors();                 // the primary one first
[[nodiscard]] std::optional<Monitor> monitor_at(Point point);  // none between them

struct WindowSettings {
    enum class Kind {
        framed,   // an ordinary window
        overlay,  // without a frame, see-through, above all others, and never taking the keys from the game
    };

    std::string label;       // "main", "overlay-fuel"
    std::string page = "/";  // its path among the program's pages
    std::string title;
    Kind kind = Kind::framed;
    Size size;
    Size least_size{};
    std::optional<Point> position;  // the desktop chooses, when there is none
    std::function<void()> shown;    // for the first time
    std::function<void()> closing;  // the user asks to close it; without a function it just closes
    // The page's process has crashed. Without a function the page is loaded again.
    std::function<void()> crashed;
};

// Where a window's page runs.
struct PageHost {
    WebKitWebContext* context;
    WebKitSettings* settings;
    WebKitWebView* neighbour = nullptr;  // whose process the page shares
    bool driven_by_test = false;
};

// Created hidden. Only the window thread may touch it.
class Window {
public:
    Window(const WindowSettings& settings, const PageHost& host,
           std::function<void(Window&, PageMessage)> hear);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    [[nodiscard]] const std::string& label() const { return label_; }
    [[nodiscard]] GtkWindow* frame() const { return frame_; }
    [[nodiscard]] WebKitWebView* view() const { return view_; }
    [[nodiscard]] PageBridge& page() { return page_; }
    [[nodiscard]] PageObjects& objects() { return objects_; }

    void show();
    void hide();
    void bring_to_front();
    [[nodiscard]] bool visible() const;

    void move_to(Point position);
    void resize(Size size);
    [[nodiscard]] Point position() const;
    [[nodiscard]] Size size() const;
    // Clicks go to what lies below.
    void let_clicks_through(bool through);
    void set_opacity(Opacity opacity);  // of an overlay
    // For a see-through window, which is black where no compositor runs.
    void show_nothing(bool nothing);
    [[nodiscard]] bool is_loading() const;
    // Ends the process of a page that hangs. All pages that lived in it are loaded again.
    void restart_page();

private:
    std::string label_;
    std::function<void()> shown_, closing_, crashed_;
    PageBridge page_;
    PageObjects objects_;
    GtkWindow* frame_;
    WebKitWebView* view_;
    std::optional<Point> wanted_position_;
    Opacity opacity_;
};

}
