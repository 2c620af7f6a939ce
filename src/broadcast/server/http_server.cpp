/*
 * Runs the HTTP server on one thread with Boost.Beast. A `Listener` accepts sockets, gets each a
 * place among the `Guests` and starts a `Connection`, which reads a request, hands it to `serve_`,
 * writes the answer and reads again, or gives its socket away to a WebSocket. Connections and
 * listener have no locks, because their work runs on that thread: outside calls and replies get
 * there through `asio::post`. Both live by the `self` in their pending handlers, so one that
 * starts no further operation is freed, and its socket closes.
 */
#include "broadcast/server/http_server.h"

#include "base/log.h"
#include "base/text.h"
#include "base/threads.h"
#include "broadcast/server/guests.h"
#include "broadcast/server/web_socket.h"
#include "platform/opened_socket.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>

namespace broadcast {
namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
using asio::ip::tcp;
using beast::error_code;

constexpr std::chrono::seconds patience(30);  // for a request to arrive, and for its answer to be taken
// 32 KiB and 1 MiB. What is larger is answered with 431 or 413 in `refuse`.
constexpr std::uint32_t largest_head = 32 << 10, largest_body = 1 << 20;

// Any web site can point its name at this machine, and the browser here then lets its page post to us.
bool is_from_page_under_a_name(const Request& request) {
    const std::string_view host = request.header("Host").value_or(""), name = host.substr(0, host.find(':'));
    return request.header("Origin") && !host.starts_with('[') && !is_ip_address(name)
           && !equal_ignoring_ascii_case(name, "localhost");
}

Peer peer_of(const tcp::socket& socket) {
    error_code gone;
    const tcp::endpoint here = socket.local_endpoint(gone), there = socket.remote_endpoint(gone);
    return {there.address().to_string(),
            !gone && (there.address().is_loopback() || there.address() == here.address())};
}

// One request after the other, until the peer leaves or upgrades.
class Connection : public std::enable_shared_from_this<Connection> {
public:
    Connection(tcp::socket socket, Peer peer, Guests::Place place, const HttpServer::Serve& serve)
        : place_(std::move(place)), stream_(std::move(socket)), serve_(serve), peer_(std::move(peer)) {
        error_code gone;  // then the first read fails as well
        tcp::socket& own = stream_.socket();
        platform::close_on_exec(own.native_handle());
        own.set_option(tcp::no_delay(true), gone);
        own.set_option(tcp::socket::keep_alive(true), gone);  // finds the tablet that vanished
        port_ = own.local_endpoint(gone).port();
    }

    // Call it only when no answer is under way: `answer` still needs the old parser for the method
    // and keep-alive. A parser takes one message, hence the new one. `buffer_` is kept, as it may
    // already hold the start of the next request.
    void read() {
        parser_.emplace();
        parser_->header_limit(largest_head);
        parser_->body_limit(largest_body);
        is_answering_ = false;
        stream_.expires_after(patience);
        http::async_read(
            stream_, buffer_, *parser_,
            [self = shared_from_this()](error_code error, std::size_t) { self->on_read(error); });
    }

    // Closes an idle connection at once. One that is answering closes after its answer, because
    // `go_on` looks at `is_last_` again.
    void finish() {
        is_last_ = true;
        if (!is_answering_) stream_.close();
    }

private:
    void on_read(error_code error) {
        // Closed by `finish` or by the deadline: there is nobody left to answer.
        if (!stream_.socket().is_open()) return;
        // Set before `refuse` too, so that `finish` lets a refusal go out.
        is_answering_ = true;
        if (error) return refuse(error);
        // The reply may come from another thread, so the answer is posted back to this one. Until
        // then `self` keeps the connection, and with it the parser that `answer` reads.
        serve_(request(), [self = shared_from_this(), thread = stream_.get_executor()](Response response) {
            asio::post(thread, [self, response = std::move(response)]() mutable {
                self->answer(std::move(response));
            });
        });
    }

    // "/api/x?a=1&b=2" splits into "/api/x" and "a=1&b=2"; without a question mark the query is
    // empty. The body is moved out of the parser, but method and headers stay there for `answer`.
    Request request() {
        HttpMessage& message = parser_->get();
        const std::string_view target = message.target();
        const std::size_t mark = target.find('?');
        Request request{.method = message.method_string(),
                        .path = std::string(target.substr(0, mark)),
                        .query = std::string(mark == target.npos ? "" : target.substr(mark + 1)),
                        .body = std::move(message.body()),
                        .peer = peer_,
                        .port = port_};
        for (const auto& header : message) request.headers.emplace_back(header.name_string(), header.value());
        // Changes the request's copy and not `peer_`, so the next request on this connection is
        // judged by its own headers.
        if (is_from_page_under_a_name(request)) request.peer.is_this_machine = false;
        return request;
    }

    // Answers what the peer sent wrongly and is still there to read about. A timeout, a lost
    // connection or an end in mid-message matches no case, so nothing is started and the
    // connection ends. The two limits share the category of malformed messages, so they are tested
    // first.
    void refuse(error_code error) {
        is_last_ = true;
        const bool is_malformed = error.category() == make_error_code(http::error::bad_method).category()
                                  && error != http::error::end_of_stream
                                  && error != http::error::partial_message;
        if (error == http::error::header_limit)
            answer({.status = 431});
        else if (error == http::error::body_limit)
            answer(text_response(413, "Failed to buffer the request body: length limit exceeded"));
        else if (is_malformed && parser_->is_header_done())
            answer(text_response(400, "Failed to buffer the request body: " + error.message()));
        else if (is_malformed)
            answer({.status = 400});
    }

    void answer(Response response) {
        const HttpMessage& asked = parser_->get();
        if (response.upgraded) {
            if (is_last_) return;  // the listener that let it in has gone, perhaps to keep it out
            // The place moves along, so an open WebSocket still counts against its address. This
            // connection has no socket any more and ends here.
            return accept_web_socket(stream_.release_socket(), std::move(place_), asked,
                                     std::move(response.upgraded));
        }
        // A member, because the write needs it until its handler runs. It is emptied so that no
        // header of the previous answer remains.
        answer_ = {};
        answer_.result(static_cast<unsigned>(response.status));
        for (const auto& [name, value] : response.headers) answer_.insert(name, value);
        answer_.keep_alive(!is_last_ && asked.keep_alive());
        // Taken before the body is moved, and for HEAD too: a page of 1200 bytes is announced as
        // 1200, and none of them is sent.
        answer_.content_length(response.body.size());
        if (asked.method() != http::verb::head) answer_.body() = std::move(response.body);
        stream_.expires_after(patience);
        http::async_write(stream_, answer_, [self = shared_from_this()](error_code error, std::size_t) {
            if (!error) self->go_on();
        });
    }

    void go_on() {
        // `finish` may have been called during the write, after the answer had promised to keep
        // the connection, so both are asked.
        if (!is_last_ && answer_.keep_alive()) return read();
        error_code gone;
        // Tells the peer that the answer is complete, while what it still sends can be read.
        stream_.socket().shutdown(tcp::socket::shutdown_send, gone);
        drain();
    }

    // A socket that is closed with unread bytes is reset, and the peer may lose the answer with it.
    void drain() {
        buffer_.clear();
        // The deadline set for the write still runs, so a peer that goes on sending is cut off 30
        // seconds after its answer was started.
        stream_.async_read_some(buffer_.prepare(4096),
                                [self = shared_from_this()](error_code error, std::size_t) {
                                    if (!error) self->drain();
                                });
    }

    Guests::Place place_;
    beast::tcp_stream stream_;
    const HttpServer::Serve& serve_;
    Peer peer_;
    std::uint16_t port_ = 0;
    beast::flat_buffer buffer_;
    std::optional<http::request_parser<http::string_body>> parser_;
    http::response<http::string_body> answer_;
    // The first holds from the end of one read to the start of the next. The second, once set,
    // stays set.
    bool is_answering_ = false, is_last_ = false;
};

class Listener : public std::enable_shared_from_this<Listener> {
public:
    Listener(asio::io_context& io, Guests& guests, const HttpServer::Serve& serve)
        : door_(io), pause_(io), guests_(guests), serve_(serve) {}

    // After an error the remaining steps are skipped, so the first one is reported. For port 0 the
    // system's choice is read back from the bound socket. Accepting starts only when all went
    // well.
    Result<std::uint16_t> open(const std::string& address, std::uint16_t port) {
        error_code error;
        tcp::endpoint place(asio::ip::make_address(address, error), port);
        if (!error) door_.open(place.protocol(), error);
        // Or the program that restarts itself would find its own port taken.
        if (!error) platform::close_on_exec(door_.native_handle());
        if (!error) platform::share_no_port(door_.native_handle());
        if (!error) door_.bind(place, error);
        if (!error) door_.listen(tcp::acceptor::max_listen_connections, error);
        if (!error) place = door_.local_endpoint(error);
        if (error) return fail("{}", error.message());
        accept();
        return place.port();
    }

    // An upgraded connection has given its socket away and is no longer found here, so its
    // WebSocket stays open.
    void close() {
        error_code ignored;
        door_.close(ignored);
        for (const auto& known : connections_)
            if (const auto connection = known.lock()) connection->finish();
    }

private:
    void accept() {
        door_.async_accept([self = shared_from_this()](error_code error, tcp::socket socket) {
            // The door is asked and not the error, as a socket may have been accepted just before
            // `close`. Returning here ends the chain and lets the listener go.
            if (!self->door_.is_open()) return;
            if (error) return self->try_later(error);
            // Before the guest is looked at, or turning one away would end the accepting.
            self->accept();
            Peer peer = peer_of(socket);
            Guests::Place place = self->guests_.admit(peer);
            // The socket closes as it goes out of scope: a refused guest gets no HTTP answer.
            if (!place) return;
            const auto connection = std::make_shared<Connection>(std::move(socket), std::move(peer),
                                                                 std::move(place), self->serve_);
            // Swept with each new connection, or the list would grow with all that ever came.
            std::erase_if(self->connections_, [](const auto& known) { return known.expired(); });
            self->connections_.push_back(connection);
            connection->read();
        });
    }

    // Out of file handles, most likely: that passes when connections end.
    void try_later(error_code error) {
        log_info("[OVERLAY SERVER] Server error: {}", error.message());
        pause_.expires_after(std::chrono::seconds(1));
        // If the door was closed during the pause, this accept fails, finds it closed and ends
        // there.
        pause_.async_wait([self = shared_from_this()](error_code) { self->accept(); });
    }

    tcp::acceptor door_;
    asio::steady_timer pause_;
    Guests& guests_;
    const HttpServer::Serve& serve_;
    std::vector<std::weak_ptr<Connection>> connections_;
};

}

// The order of the members matters, as they are destroyed from the last to the first: `io` drops
// its pending handlers, and the connections in them, while the `serve` and `guests` they refer to
// still exist.
struct HttpServer::Inside {
    Serve serve;
    Guests guests;  // WebSockets outlive their listener
    asio::io_context io{1};
    std::shared_ptr<Listener> listener;
    std::jthread thread;

    // Runs `work` on the server's thread and returns its result, or throws what it threw. The
    // caller waits, so `work` may refer to its locals. Not to be called on that thread, which
    // would wait for itself, nor after `shut_down`.
    template <class Work>
    auto wait_for(Work work) {
        if (!thread.joinable())
            thread = start_thread("stream-server", [this](const std::stop_token&) { run(); });
        std::packaged_task<std::invoke_result_t<Work>()> task(std::move(work));
        auto answer = task.get_future();
        asio::post(io, [task = std::move(task)]() mutable { task(); });
        return answer.get();
    }

    void run() {
        // Without it `run` would return as soon as nothing is pending, and the loop would spin. So
        // it takes `stop` to leave.
        const auto stay = asio::make_work_guard(io);
        KnownFailures known;
        while (!io.stopped())
            contain(
                "stream-server", [this] { io.run(); }, &known);
    }
};

HttpServer::HttpServer(Serve serve) : inside_(std::make_unique<Inside>()) {
    inside_->serve = std::move(serve);
}

HttpServer::~HttpServer() { shut_down(); }

Result<std::uint16_t> HttpServer::listen(const std::string& address, std::uint16_t port) {
    // First, so that the new listener can take the same port again.
    stop_listening();
    return inside_->wait_for([&] {
        inside_->listener = std::make_shared<Listener>(inside_->io, inside_->guests, inside_->serve);
        return inside_->listener->open(address, port);
    });
}

void HttpServer::stop_listening() {
    // The pointer can be read here because it changes only inside `wait_for`, which has returned
    // by then.
    if (inside_->listener) inside_->wait_for([this] { std::exchange(inside_->listener, nullptr)->close(); });
}

void HttpServer::shut_down() {
    // A handler that is running finishes, and those still queued are not run. A second call, as
    // from the destructor, finds no thread to join.
    inside_->io.stop();
    if (inside_->thread.joinable()) inside_->thread.join();
}

// Work posted before the first `listen` waits in the queue until the thread starts.
void HttpServer::post(std::function<void()> work) { asio::post(inside_->io, std::move(work)); }

bool is_ip_address(std::string_view text) {
    error_code error;
    asio::ip::make_address(text, error);
    return !error && text.find('%') == text.npos;  // no zone
}

}
