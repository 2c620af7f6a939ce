#include "shell/tray_icon.h"

#include "shell/linux/image.h"
#include "shell/linux/menu.h"

// The status icon needs no library of a certain desktop. One that has no place for it does not show it.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace shell {
namespace {

class StatusIcon : public TrayIcon {
public:
    StatusIcon() : icon_(gtk_status_icon_new()) {
        on_signal(
            icon_.get(), "activate",
            +[](GtkStatusIcon*, gpointer self) { static_cast<StatusIcon*>(self)->click(); }, this);
        on_signal(
            icon_.get(), "popup-menu",
            +[](GtkStatusIcon*, guint button, guint time, gpointer self) {
                static_cast<StatusIcon*>(self)->open_menu(button, time);
            },
            this);
    }
    ~StatusIcon() override { g_signal_handlers_disconnect_by_data(icon_.get(), this); }

    void show(const TrayLook& look) override {
        look_ = look;
        gtk_status_icon_set_title(icon_.get(), look.title.c_str());
        gtk_status_icon_set_tooltip_text(icon_.get(), look.tooltip.c_str());
        gtk_status_icon_set_from_pixbuf(icon_.get(), look.icon ? pixbuf(*look.icon).get() : nullptr);
        gtk_status_icon_set_visible(icon_.get(), look.visible);
    }

private:
    void click() {
        if (look_.menu && look_.menu_on_left_click) return open_menu(0, gtk_get_current_event_time());
        if (look_.clicked) look_.clicked();
    }
    void open_menu(guint button, guint time) {
        if (!look_.menu) return;
        menu_ = popup_menu(*look_.menu);
        gtk_menu_popup(GTK_MENU(menu_.get()), nullptr, nullptr, gtk_status_icon_position_menu, icon_.get(),
                       button, time);
    }

    Owned<GtkStatusIcon> icon_;
    TrayLook look_;
    Owned<GtkWidget> menu_;  // that is open, or was
};

}

std::unique_ptr<TrayIcon> TrayIcon::create() { return std::make_unique<StatusIcon>(); }

}
