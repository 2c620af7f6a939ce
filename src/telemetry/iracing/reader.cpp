/*
 * Reads the simulator's shared memory and turns its newest row into one frame of telemetry.
 * connect() has to succeed first: it checks that the tick moves, learns where the variables lie
 * and takes in the session text; until then read_frame() fails. A frame is made by copying a row,
 * following the text and the session, and filling the frame from them. Nearly all that is kept
 * between frames lives in memory_, of which a new session clears a part and disconnect() the
 * whole. Failures come back as values whose kind tells the caller what went wrong.
 */
#include "telemetry/iracing/reader.h"

#include "base/guarded.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/iracing/car_speeds.h"
#include "telemetry/iracing/frame.h"
#include "telemetry/iracing/log_target.h"
#include "telemetry/iracing/session.h"
#include "telemetry/iracing/standings.h"
#include "telemetry/shared/liveness.h"
#include "telemetry/shared/now_and_then.h"
#include "telemetry/shared/penalties.h"

namespace telemetry::iracing {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

// Every attempt is made by a new reader, so what they have said outlives them: the first three attempts at a
// block that stands still, then one a minute.
class StillBlock {
public:
    // Silent attempts are counted too, so the count in the log is that of all attempts since the
    // tick last moved. Attempts 1 to 3 are told; a later one only when 60 s have gone by since the
    // last line, and a silent one does not push that moment on.
    bool is_worth_a_line(Instant now) {
        constexpr int always_said = 3;
        constexpr std::chrono::seconds pause{60};
        if (++count > always_said && said_at_ && now - *said_at_ < pause) return false;
        said_at_ = now;
        return true;
    }
    int count = 0;

private:
    std::optional<Instant> said_at_;
};
// One for all readers, so it is touched only under its lock.
Guarded<StillBlock> still_block;

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock)
        : clock_(clock), block_(block_name, options.block_source()), watches_(options.spectator_mode) {}

    Outcome connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] std::string_view game_name() const override { return "iRacing"; }

private:
    tl::expected<Header, TelemetryError> read_header();
    struct Published {
        Header header;
        std::vector<std::byte> row;
    };
    tl::expected<Published, TelemetryError> read_newest();
    Outcome check_alive();
    Outcome read_variables(const Header& header);
    void follow_session_text(const Header& header);
    std::optional<std::vector<std::byte>> copy(std::size_t from, std::size_t size);
    void follow_session(const Row& row);
    [[nodiscard]] std::optional<bool> has_finished(const Row& row, const SessionEntry* entry) const;
    const SessionOpponents& standings_at(Instant now, const Row& row);

    struct Session {
        std::int32_t id = -1, number = -1;
        std::uint32_t restarts = 0;
        double time = 0;  // of the last frame, s
        [[nodiscard]] std::uint64_t sign() const;
    };
    // What one connection to the game remembers from frame to frame
    struct Memory {
        // Set as the last step of connect(), so a first attempt that fails halfway yields no
        // frames.
        bool is_connected = false;
        Variables variables;
        std::optional<SessionText> text;
        // The game's number for the text that was copied last, even if it could not be parsed
        std::int32_t text_update = -1;
        std::optional<SectorStarts> sectors;
        CarMemory car;
        std::int32_t last_tick = -1;
        StaleTimer stale_timer;
        RaceOrder order;
        GapTracker passings;
        CarSpeeds speeds;
        SessionOpponents standings;
        // Empty: the next frame has to make the standings anew, however young they are
        std::optional<Instant> standings_made_at;
        std::int32_t standings_lap = 0;
        LastCautionLap last_caution_lap;
        Session session;
        NowAndThen tells_of_long_text{std::chrono::seconds(10)};
    };

    // Held by reference: the clock must outlive the reader.
    const Clock& clock_;
    platform::SharedBlock block_;
    bool watches_;
    // Kept outside memory_, so positions are counted from the same point after a new session or a
    // disconnect.
    Ground ground_;
    Memory memory_;
};

// Tells two failures apart: a block that cannot be copied was not found, while one that holds no
// usable header means that the game is not running.
tl::expected<Header, TelemetryError> Reader::read_header() {
    std::array<std::byte, header::size> bytes{};
    if (!block_.copy(bytes)) return failed(Kind::SharedMemoryNotFound);
    const auto header = header_of(Fields(bytes));
    if (!header) return failed(Kind::GameNotRunning);
    return *header;
}

// Empty both when the range ends behind the block and when copying fails. The callers treat the
// two alike.
std::optional<std::vector<std::byte>> Reader::copy(std::size_t from, std::size_t size) {
    if (from + size > block_.size()) return std::nullopt;
    std::vector<std::byte> bytes(size);
    if (!block_.copy(bytes, from)) return std::nullopt;
    return bytes;
}

// The game writes its rows in turn. Behind two more of them it may be writing this one again.
tl::expected<Reader::Published, TelemetryError> Reader::read_newest() {
    // If the row has tick 100 and the header says 100 or 101 after the copy, the row is taken; at
    // 102 it is copied anew. The third copy is taken whatever the tick says, so the loop ends, and
    // follow_session() has to bear a row that was written meanwhile.
    constexpr int most_attempts = 3;
    for (int attempt = 1;; ++attempt) {
        auto header = read_header();
        if (!header) return tl::unexpected(std::move(header).error());
        auto row = copy(static_cast<std::size_t>(header->newest.offset), header->row_length);
        const auto now = read_header();
        if (!row || !now) return failed(Kind::GameNotRunning);
        if (now->newest.tick - header->newest.tick <= 1 || attempt == most_attempts)
            return Published{*header, *std::move(row)};
    }
}

Outcome Reader::connect() {
    if (block_.size() < smallest_block) return failed(Kind::SharedMemoryNotFound);
    if (auto alive = check_alive(); !alive) return alive;
    auto header = read_header();
    if (!header) return tl::unexpected(std::move(header).error());
    if (auto read = read_variables(*header); !read) return read;
    // Not a condition for connecting: if the text is missing or cannot be parsed, frames are made
    // without it, and read_frame() looks for a newer one each time.
    follow_session_text(*header);
    memory_.is_connected = true;
    target.info("Connected to iRacing");
    target.info("   Found {} telemetry variables", memory_.variables.size());
    if (memory_.text) {
        const auto& drivers = memory_.text->driver_info;
        target.info("   Session has {} drivers on {}", drivers ? drivers->drivers.size() : 0,
                    memory_.text->track());
    }
    return {};
}

Outcome Reader::check_alive() {
    // Only a tick that differs between the two samples counts as life. The game's own mark of
    // being connected is merely logged here; read_frame() is what obeys it.
    const auto [first, second] = taken_twice([&] { return read_header(); });
    for (const auto* sample : {&first, &second})
        if (!*sample) return tl::unexpected(sample->error());
    const Header::Row &before = first->newest, &now = second->newest;
    // Locked until the method returns, so the count and its log line belong together. When the
    // tick has moved, the count starts afresh, and the next standstill is told three times again.
    auto still = still_block.lock();
    if (before.tick == now.tick) {
        if (still->is_worth_a_line(clock_.now()))
            target.info(
                "[IRACING] Shared memory is stale (tick={}, buf_idx={}, connected={}, count={}) - game "
                "not running",
                before.tick, before.index, first->is_connected, still->count);
        return failed(Kind::GameNotRunning);
    }
    *still = {};
    target.info("[IRACING] Validation passed: tick {} -> {} (buf {}->{}), connected={}, mapped_region={}",
                before.tick, now.tick, before.index, now.index, second->is_connected, block_.size());
    return {};
}

Outcome Reader::read_variables(const Header& header) {
    const std::size_t size = header.variables * descriptor::size;
    // Only for the log; copy() compares the range with the block itself.
    const std::size_t end = header.variables_offset + size;
    const auto descriptors = copy(header.variables_offset, size);
    if (!descriptors) {
        target.info("[IRACING] Var headers exceed mapped region (end={}, mapped={}), will retry", end,
                    block_.size());
        return failed(Kind::GameNotRunning);
    }
    target.info("[IRACING] Reading var headers: offset={}, num_vars={}, var_headers_end={}",
                header.variables_offset, header.variables, end);
    // Copying no descriptors at all may succeed, but no frame could be filled from such a row.
    if (header.variables == 0) {
        target.info("[IRACING] Belt-and-suspenders bounds check triggered: num_vars=0");
        return failed(Kind::GameNotRunning);
    }
    memory_.variables = variables_of(*descriptors, header.row_length);
    target.info("[IRACING] Var headers read successfully ({} variables)", memory_.variables.size());
    return {};
}

void Reader::follow_session_text(const Header& header) {
    // A text is parsed once for each number the game gives it, not for each frame.
    if (header.text_update == memory_.text_update || header.text_length == 0) return;
    const auto published = copy(header.text_offset, header.text_length);
    // The number is not noted here, so the copy is tried again at the next frame. That is why the
    // line in the log is held back by a timer.
    if (!published) {
        if (memory_.tells_of_long_text.is_due(clock_.now()))
            target.info(
                "[IRACING] Session YAML exceeds mapped region: offset={}, len={}, end={}, mapped_size={}",
                header.text_offset, header.text_length, header.text_offset + header.text_length,
                block_.size());
        return;
    }
    // Noted before parsing: a text that cannot be parsed would fail the same way at each frame, so
    // it is left alone until the game publishes another. Until then the former text and sectors
    // stay in use.
    memory_.text_update = header.text_update;
    auto text = parse_session_text(*published);
    if (!text) {
        target.info("[IRACING] Failed to parse session YAML: {}", text.error().text);
        return;
    }
    // Must come before the next line, which moves the text away. A text without split times also
    // clears the sectors of the one before.
    memory_.sectors = text->split_times ? std::optional(three_sectors(*text->split_times)) : std::nullopt;
    memory_.text = *std::move(text);
    target.info("[IRACING] Parsed session YAML ({} bytes, update #{})", header.text_length,
                header.text_update);
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    if (!memory_.is_connected) return failed(Kind::GameNotRunning);
    const Instant now = clock_.now();
    const auto published = read_newest();
    if (!published) return tl::unexpected(published.error());
    const auto& [header, values] = *published;
    if (!header.is_connected) return failed(Kind::GameNotRunning);
    // The tick is stored in any case, and a repeated one is no error by itself: the same row is
    // told again until the timer calls the connection stale.
    const bool changed = std::exchange(memory_.last_tick, header.newest.tick) != header.newest.tick;
    if (memory_.stale_timer.check(changed, now, std::chrono::seconds(10)))
        return failed(Kind::ConnectionStale);
    follow_session_text(header);

    const Row row(memory_.variables, values);
    // Comes before all that reads the memory of the car, the order or the passings, so that a new
    // session's first frame is not measured against the old session.
    follow_session(row);
    if (state_of(row) >= State::parade_lap) follow_cars(row, memory_.passings);
    const SessionText* text = memory_.text ? &*memory_.text : nullptr;
    const SessionEntry* entry = text ? text->session(memory_.session.number) : nullptr;
    TelemetryData frame = car_frame(row, text, memory_.sectors, memory_.car);
    frame.player_world_position = ground_.position(row);
    frame.session = session_context(row, entry, memory_.last_caution_lap.step(row));
    // The game shows the flag to each driver as he comes home, and to who drives none perhaps never.
    if (watches_ && frame.session.session_ending) frame.session.flag_status = flag_status::chequered;
    if (text) {
        frame.session.race_start = text->race_start();
        frame.session.fixed_setup = text->has_fixed_setup();
    }
    frame.game_session_status = game_session_status(row, watches_);
    // Must come before has_finished(): the race order is handed on to standings() in there, and
    // has_finished() reads what it holds.
    frame.opponents = standings_at(now, row);
    frame.signs.session = memory_.session.sign();
    frame.signs.has_finished = has_finished(row, entry);
    const ResultsEntry* results =
        text ? text->results(memory_.session.number, row.whole("PlayerCarIdx")) : nullptr;
    // Retired outweighs finished, if the results give a reason for being out. Where it is unknown
    // whether the driver has finished, as outside a race, the outcome is 0.
    constexpr std::uint8_t finished = 1, retired = 2;
    tell_outcome(frame, results && results->reason_out.value_or(0) != 0 ? retired
                        : frame.signs.has_finished == true              ? finished
                                                                        : 0);
    return frame;
}

// The id fills the upper 32 bits, the number the next 16 and the restarts the lowest 16: id 5,
// number 2, restart 1 give 0x0000000500020001. The masks keep a number of -1 out of the id's bits,
// and let the restarts begin again at 0 after 65535.
std::uint64_t Reader::Session::sign() const {
    return std::uint64_t{static_cast<std::uint32_t>(id)} << 32U
           | (static_cast<std::uint64_t>(number) & 0xFFFFU) << 16U | (restarts & 0xFFFFU);
}

// Another one, or the same one anew
void Reader::follow_session(const Row& row) {
    Session& session = memory_.session;
    const Session before = session;
    session.id = row.whole("SessionUniqueID", -1);
    session.number = row.whole("SessionNum", -1);
    session.time = row.wide_real("SessionTime");
    constexpr double jitter = 5;  // s: the game may write a row while it is read
    const bool is_another = session.id != before.id || session.number != before.number;
    // With the same id and number, a clock that falls from 600 s to 590 s means a restart, while
    // 597 s is let pass. The restarts are not reset by another session, only by disconnect().
    if (!is_another && !(session.time < before.time - jitter)) return;
    if (!is_another) ++session.restarts;
    memory_.car.begin_session();
    memory_.order = {};
    memory_.passings.reset();
    memory_.speeds = {};
    memory_.standings_made_at.reset();  // the grid is read out from the first frame
}

// Whoever came when the flag was out goes by the one that the game shows him.
std::optional<bool> Reader::has_finished(const Row& row, const SessionEntry* entry) const {
    constexpr std::int32_t chequered_flag = 0x1;
    if (!is_race(entry)) return std::nullopt;
    const std::int32_t player = row.whole("PlayerCarIdx");
    // Checked before the cast, since -1 would become a huge index into the arrays of the order.
    if (player < 0 || player >= static_cast<std::int32_t>(most_cars)) return std::nullopt;
    return memory_.order.has_finished(static_cast<std::size_t>(player))
           || (!memory_.order.has_seen_the_race() && (row.whole("SessionFlags") & chequered_flag) != 0);
}

// Looks up everything about every car, which is not worth doing for each frame. A crossing of the line is
// told at once, though.
const SessionOpponents& Reader::standings_at(Instant now, const Row& row) {
    constexpr std::chrono::milliseconds lifetime{166};
    const std::int32_t lap = row.whole("Lap");
    // Exchanged outside the condition below, so the lap is noted even when the standings are due
    // anyway.
    const bool has_crossed = std::exchange(memory_.standings_lap, lap) != lap;
    if (!memory_.standings_made_at || has_crossed || now - *memory_.standings_made_at >= lifetime) {
        memory_.standings =
            standings(row, memory_.text ? &*memory_.text : nullptr, memory_.order, memory_.passings);
        const auto track_length = memory_.text ? memory_.text->track_length() : std::nullopt;
        // Speeds need the length of the track, so without it they are not stepped. They advance
        // only when the standings are made, not with each frame.
        if (track_length) memory_.speeds.step(Cars(row), *track_length, row.wide_real("SessionTime"));
        for (OpponentData& car : memory_.standings.opponents)
            car.speed = memory_.speeds.kmh(static_cast<std::size_t>(car.id));
        memory_.standings_made_at = now;
    }
    return memory_.standings;
}

void Reader::disconnect() {
    memory_ = {};
    target.info("[DISCONNECTED] Disconnected from iRacing");
}

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
