#include "shell/driven_shell.h"
#include "shell/linux/window.h"
#include "shell/packed_pages.h"

#include <gtest/gtest.h>
#include <gtk/gtk.h>

namespace shell {
namespace {

TEST(MenuBar, goes_with_the_page) {
    DrivenShell& shell = DrivenShell::the(packed::shell_pages);
    Window& window = shell.open({.label = "main"});
    const auto run = [&](const std::string& script) { return shell.run(window, script); };
    const auto lines = [&] {
        GList* children = gtk_container_get_children(
            GTK_CONTAINER(gtk_widget_get_parent(GTK_WIDGET(static_cast<LinuxWindow&>(window).view()))));
        const guint count = g_list_length(children);
        g_list_free(children);
        return count;
    };
    EXPECT_EQ(run(R"(
        const menu = await shell.menus.createDefault();
        await shell.menus.setAsWindowMenu(menu);
        await shell.menus.setAsAppMenu(await shell.menus.createDefault());
        return (await shell.menus.items(menu)).length)"),
              "2");
    EXPECT_EQ(lines(), 2) << "one bar and the page";
    run("location.reload()");
    EXPECT_TRUE(shell.wait([&] { return lines() == 1; }));
    shell.close("main");
}

}
}
