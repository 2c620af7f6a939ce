#pragma once
#include "broadcast/server/guests.h"
#include "broadcast/server/http.h"

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/http/message.hpp>
#include <boost/beast/http/string_body.hpp>

#include <functional>
#include <memory>

namespace broadcast {

using HttpMessage = boost::beast::http::request<boost::beast::http::string_body>;

// Answers the request that turns a connection into a WebSocket, and hands that over once it is open.
void accept_web_socket(boost::asio::ip::tcp::socket socket, Guests::Place place, const HttpMessage& upgrade,
                       std::function<void(std::shared_ptr<WebSocket>)> opened);

}
