"""A stand-in for the maker's service, for all who call it.

    with Service() as service, Program(CORVEX_SERVICE=service.address) as program:
        service.next("/cxl/verify", status=401, text="<html>")   # once; then the good answer again
        service.data["/cxl/other"] = {"answer": 42}              # the good answer of another path
        service.files["/bundles/one"] = b"PK"                    # to GET, as it is
        service.got("/cxl/verify")[0].text                       # or .headers, or .parts of a form
"""
import collections
import contextlib
import dataclasses
import email.parser
import email.policy
import http.server
import json
import threading
import time

Part = collections.namedtuple("Part", "name content file_name content_type")


def now_ms():
    return time.time_ns() // 1_000_000


@dataclasses.dataclass
class Request:
    path: str
    headers: dict
    body: bytes

    @property
    def text(self):
        return self.body.decode()

    @property
    def parts(self):
        """Of a form, in their order."""
        head = f"Content-Type: {self.headers['Content-Type']}\r\n\r\n".encode()
        form = email.parser.BytesParser(policy=email.policy.HTTP).parsebytes(head + self.body)
        return [Part(part.get_param("name", header="Content-Disposition"), part.get_payload(decode=True),
                     part.get_filename(), part.get_content_type()) for part in form.iter_parts()]


@dataclasses.dataclass
class Answer:
    status: int = 200
    text: str | bytes | None = None  # none: the good answer
    delay: float = 0
    redirect: str | None = None
    cut_off: int = 0  # the body ends so many bytes before its length
    endless: bool = False
    closed: bool = False  # before any answer


class Handler(http.server.BaseHTTPRequestHandler):
    def do_POST(self):
        request = Request(self.path, dict(self.headers), self.rfile.read(int(self.headers.get("Content-Length", 0))))
        answer = self.server.answer(request)
        time.sleep(answer.delay)
        if not answer.closed:
            with contextlib.suppress(ConnectionError):
                self.send(answer)

    do_GET = do_POST

    def send(self, answer):
        body = answer.text if isinstance(answer.text, bytes) else answer.text.encode()
        self.send_response(answer.status)
        if answer.redirect:
            self.send_header("Location", answer.redirect)
        if not answer.endless:
            self.send_header("Content-Length", len(body) + answer.cut_off)
        self.end_headers()
        self.wfile.write(body)
        while answer.endless:
            self.wfile.write(b" " * 65536)

    def log_message(self, *_):
        pass


class Service(http.server.ThreadingHTTPServer):
    request_queue_size = 64

    def __init__(self):
        super().__init__(("127.0.0.1", 0), Handler)
        self.address = f"http://127.0.0.1:{self.server_port}"
        self.requests, self.tickets = [], []
        self.files, self.manifests = {}, {}  # by path; the liveries of each community that is open, by its id
        self.planned = collections.defaultdict(collections.deque)
        self.data = {  # a value, or a function of the request
            "/cxl/verify": {"verified": True},
            "/cxl/driverinfo": {"verified": True, "first_name": "Ann", "last_name": "Apex", "email": "ann@apex.example",
                                "elo": 1523.5, "sr": 4.2, "communities": []},
            "/cxl/support/upload": self.file_ticket,
            "/cxl/support/list": {"tickets": self.tickets},
            "/cxl/liveries/my-submissions": {"submissions": []},
            "/cxl/liveries/upload": {"liveryId": "L-1", "liveryUuid": "L-1", "status": "pending",
                                     "submittedAt": "2026-03-14T09:30:05Z"},
        }
        self.servers, self.penalties = [], []
        room = {"ok": True, "exists": True, "created_at_ms": now_ms(), "expires_at_ms": now_ms() + 48 * 3600_000}
        self.bare = {  # answers without the envelope
            "/cxl/servers": lambda _: {"servers": self.servers},
            "/race-control/claim": lambda _: room,
            "/race-control/verify": lambda _: room | {"server_ts_ms": now_ms()},
            "/race-control/end": lambda _: {"ok": True},
            "/race-control/publish": self.publish,
            "/race-control/poll": self.poll,
        }
        self.delay = 0  # of every answer that was not planned

    def __enter__(self):
        threading.Thread(target=self.serve_forever, args=(0.05,), daemon=True).start()
        return self

    def __exit__(self, *_):
        self.shutdown()
        self.server_close()

    def next(self, path, **answer):
        self.planned[path].append(Answer(**answer))

    def got(self, path):
        return [request for request in self.requests if request.path == path]

    def answer(self, request):
        self.requests.append(request)
        planned = self.planned[request.path]
        is_known = request.path in self.data or request.path in self.bare
        if not planned and request.path in self.files:
            return Answer(text=self.files[request.path])
        if not planned and request.path == "/cxl/liveries/community-manifest":
            return Answer(text=json.dumps(self.manifest(json.loads(request.body)["communityId"])))
        answer = planned.popleft() if planned else Answer(status=200 if is_known else 404, delay=self.delay)
        if answer.text is None and request.path in self.bare:
            answer.text = json.dumps(self.bare[request.path](request))
        if answer.text is None:
            data = self.data.get(request.path)
            answer.text = json.dumps({"success": data is not None, "data": data(request) if callable(data) else data})
        return answer

    def publish(self, request):
        self.penalties.append(json.loads(request.body) | {"ts_ms": now_ms()})
        return {"ok": True}

    def poll(self, request):
        since = json.loads(request.body)["since"]
        return {"ok": True, "server_ts_ms": now_ms(), "penalties": [each for each in self.penalties if each["ts_ms"] > since]}

    def manifest(self, community):
        if community not in self.manifests:
            return {"success": False, "error": "closed"}
        return {"success": True, "data": {"communityId": community, "communityName": community,
                                          "updatedAt": "2026-03-14T09:30:05Z", "liveries": self.manifests[community]}}

    def file_ticket(self, request):
        title = next((part.content.decode() for part in request.parts if part.name == "bugTitle"), None)
        ticket = f"T-{len(self.tickets) + 1}"
        self.tickets.append({"ticketId": ticket, "title": title, "status": "open", "createdAt": "2026-03-14T09:30:05Z"})
        return {"ticketId": ticket, "expiresAt": "2026-04-14T09:30:05Z"}
