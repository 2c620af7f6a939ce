#include "shell/page_bridge.h"

#include "base/random.h"
#include "base/record/json.h"
#include "shell/assets.h"
#include "shell/gobject.h"
#include "shell/window_thread.h"

#include <webkit2/webkit2.h>

#include <array>
#include <atomic>

namespace packed {
extern const shell::AssetSet page_api;
}

namespace shell {
namespace {

void add_script(WebKitUserContentManager* manager, const std::string& source) {
    const std::string ours = std::string(page_origin) + "/*";
    const std::array<const char*, 2> pages{ours.c_str(), nullptr};
    WebKitUserScript* script =
        webkit_user_script_new(source.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, pages.data(), nullptr);
    webkit_user_content_manager_add_script(manager, script);
    webkit_user_script_unref(script);
}

std::optional<std::string> text_at(JSCValue* list, guint index) {
    const Owned<JSCValue> value(jsc_value_object_get_property_at_index(list, index));
    if (!jsc_value_is_string(value.get())) return std::nullopt;
    return OwnedText(jsc_value_to_string(value.get())).get();
}

}

struct PageReply::Pending {
    std::atomic<bool> answered = false;
    JSCContext* context;
    WebKitScriptMessageReply* reply;

    Pending(JSCContext* its_context, WebKitScriptMessageReply* its_reply)
        : context(JSC_CONTEXT(g_object_ref(its_context))),
          reply(webkit_script_message_reply_ref(its_reply)) {}
    Pending(const Pending&) = delete;
    Pending& operator=(const Pending&) = delete;
    ~Pending() {
        if (!answered) answer(R"({"error":"The program gave no answer"})");
    }

    void answer(std::string text) {
        answered = true;
        on_window_thread([context = context, reply = reply, text = std::move(text)] {
            const Owned<JSCValue> value(jsc_value_new_string(context, text.c_str()));
            webkit_script_message_reply_return_value(reply, value.get());
            webkit_script_message_reply_unref(reply);
            g_object_unref(context);
        });
    }
};

PageReply::PageReply(JSCValue* message, WebKitScriptMessageReply* reply)
    : pending_(std::make_shared<Pending>(jsc_value_get_context(message), reply)) {}

void PageReply::answer(std::string_view kind, std::string_view json) const {
    if (pending_->answered.exchange(true)) return;
    pending_->answer(fmt::format(R"({{"{}":{}}})", kind, json));
}

PageBridge::PageBridge(std::string_view window, std::function<void(PageMessage)> hear)
    : token_(random_hex(16)), hear_(std::move(hear)), manager_(webkit_user_content_manager_new()) {
    const AssetSet& scripts = packed::page_api;
    const std::string core = unpack(scripts.files.front()).value();
    add_script(manager_, fmt::format("({})({}, {})", core, json_quoted(token_), json_quoted(window)));
    for (const Asset& script : scripts.files.subspan(1)) add_script(manager_, unpack(script).value());

    on_signal(
        manager_, "script-message-with-reply-received::shell",
        +[](WebKitUserContentManager*, JSCValue* message, WebKitScriptMessageReply* reply,
            gpointer self) -> gboolean {
            static_cast<PageBridge*>(self)->receive(message, reply);
            return TRUE;
        },
        this);
    webkit_user_content_manager_register_script_message_handler_with_reply(manager_, "shell", nullptr);
}

PageBridge::~PageBridge() {
    g_signal_handlers_disconnect_by_data(manager_, this);
    g_object_unref(manager_);
}

// [token, "command", "connect_to_game", "{\"gameId\":\"acc\"}"]
void PageBridge::receive(JSCValue* message, WebKitScriptMessageReply* reply) {
    const PageReply answer(message, reply);
    if (!jsc_value_is_array(message) || text_at(message, 0) != token_)
        return answer.refuse(R"("Only the program's own pages may call it")");
    const auto kind = text_at(message, 1), name = text_at(message, 2), arguments = text_at(message, 3);
    if (!name || !arguments || (kind != "command" && kind != "operation"))
        return answer.refuse(
            R"("A message is a list: token, command or operation, name, arguments as JSON")");
    constexpr std::size_t longest_name = 128;  // it may go into the log
    if (name->size() > longest_name) return answer.refuse(R"("The name is too long")");
    hear_({.kind = kind == "command" ? PageMessage::Kind::command : PageMessage::Kind::operation,
           .name = *name,
           .arguments = *arguments,
           .reply = answer});
}

void PageBridge::send(std::shared_ptr<const Event> event) {
    events_.put(std::move(event));
    deliver();
}

void PageBridge::answer_with_events(PageReply reply) {
    waiting_ = std::move(reply);
    deliver();
}

void PageBridge::deliver() {
    if (!waiting_) return;
    if (const auto events = events_.take()) {
        waiting_->succeed(*events);
        waiting_.reset();
    }
}

void PageBridge::page_left() {
    events_.reset();
    waiting_.reset();
}

}
