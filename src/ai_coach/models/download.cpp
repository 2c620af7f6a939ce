/*
 * Brings one file from the web to its place on disk, whole and verified or not at all.
 * download_model checks the destination and the free space, lets stream_into write to a temporary
 * file and compute the digest on the way, has verify judge the result, and only then renames the
 * file to its final name. A line that breaks off is taken up again where it stopped, if the caller
 * is willing to wait. The error codes matter to callers: they tell a bad source from a local
 * failure or a cancellation.
 */
#include "ai_coach/models/download.h"

#include "ai_coach/models/catalogue.h"
#include "base/log.h"
#include "base/text.h"
#include "base/texts.h"
#include "platform/http_client.h"
#include "platform/read_file.h"
#include "platform/temporary_file.h"

#include <algorithm>
#include <thread>
#include <utility>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

// Stands for whatever is wrong with the bytes received: too many, too few or a wrong digest. The
// code is one of the two after which download_from_any turns to another repository.
tl::unexpected<Error> was_interrupted() { return fail_with(interrupted, "Download interrupted"); }

std::string_view label_of(Digest::Kind kind) { return kind == Digest::Kind::md5 ? "MD5" : "SHA-256"; }

struct Received {
    std::uint64_t bytes = 0, announced = 0;
    std::string digest;
};

// Writes the transfer to the file and the digest side by side, so that nothing has to be read
// again afterwards. One digest and one byte count run on through all resumed pieces. `stopped`
// holds a failure of our own, apart from those of the line.
Result<Received> stream_into(platform::TemporaryFile& file, const Download& download,
                             const OnReceived& on_received) {
    Received received;
    Digest digest(download.digest_kind);
    Result<> stopped;
    const auto receive = [&](std::string_view bytes, std::uint64_t announced) {
        if (received.bytes == 0) log_info("Total size: {} MB", announced >> 20);
        received.announced = announced;
        received.bytes += bytes.size();
        // Counted before writing, so that a piece that crosses the limit never reaches the disk,
        // whatever length the server announced.
        if (received.bytes > download.most_bytes) {
            log_error("Download stopped: {} is larger than {} bytes", download.filename, download.most_bytes);
            stopped = was_interrupted();
        } else if (const auto written = file.write(bytes); !written) {
            stopped = not_written("{}", written.error().text);
        } else {
            digest.add(bytes);
            on_received(received.bytes, announced);
        }
        return stopped.has_value();
    };
    // Asks for what is still lacking: from byte 0 at first, after a break from the first byte not
    // yet received.
    const auto transfer_rest = [&] {
        return platform::http_download({.address = download.url,
                                        .receive = receive,
                                        .is_wanted = download.is_wanted,
                                        .from = received.bytes});
    };
    Result<> transferred = transfer_rest();
    // Where the line last broke off. Tries that bring no new byte are logged once: ten failures at
    // 5 MB give one line, a later break at 6 MB another.
    std::optional<std::uint64_t> broke_at;
    // Only a digest proves that both pieces are of the same file.
    while (!transferred && transferred.error().code != platform::http_declined && stopped
           && download.is_wanted() && !is_placeholder(download.digest) && download.may_line_return()) {
        if (std::exchange(broke_at, received.bytes) != received.bytes)
            log_info("The line broke off after {} MB: {}", received.bytes >> 20,
                     redact_urls(transferred.error().text));
        std::this_thread::sleep_for(std::chrono::seconds(1));
        transferred = transfer_rest();
    }
    // Our own failure comes first, as it may be what ended the transfer and says more than the
    // line's error. A cancellation comes next, so that it is not reported as a network error.
    TRY(stopped);
    if (!download.is_wanted()) return fail_with(cancelled, "Download canceled");
    if (!transferred) {
        log_error("Model download {} for {}: {}", received.bytes == 0 ? "request failed" : "stream error",
                  download.filename, redact_urls(transferred.error().text));
        return fail_with(network, platform::download_refusal(transferred.error()));
    }
    received.digest = digest.finish_hex();
    return received;
}

// Stands in for a digest. With 1000 bytes expected the tolerance is 100, so 1100 pass and 1101 do
// not. The smaller is taken from the larger because unsigned numbers would wrap below zero.
Result<> verify_size(std::uint64_t expected, std::uint64_t got) {
    const auto tolerance = static_cast<std::uint64_t>(static_cast<float>(expected) * 0.1F);
    const std::uint64_t difference = std::max(expected, got) - std::min(expected, got);
    if (difference > tolerance) {
        log_error("Downloaded file size mismatch: got {} MB, expected {} MB (±10%)", got >> 20,
                  expected >> 20);
        log_error("   Size difference: {} MB (tolerance: {} MB)", difference >> 20, tolerance >> 20);
        return was_interrupted();
    }
    log_info("Size verification passed: {} MB matches expected {} MB", got >> 20, expected >> 20);
    return {};
}

Result<> verify(const Download& download, const Received& received) {
    // An announced length of 0 means that the server gave none, and then the digest or the size
    // alone decides.
    if (received.announced != 0 && received.announced != received.bytes) {
        log_error("Download incomplete: got {} MB, expected {} MB (from server)", received.bytes >> 20,
                  received.announced >> 20);
        return was_interrupted();
    }
    const std::string_view kind = label_of(download.digest_kind);
    log_info("Verifying {} checksum...", kind);
    if (is_placeholder(download.digest)) {
        log_info("Skipping {} validation (placeholder checksum)", kind);
        return verify_size(download.bytes, received.bytes);
    }
    if (!equal_ignoring_ascii_case(download.digest, received.digest)) {
        log_error("{} checksum validation failed!", kind);
        log_error("   Expected: {}", download.digest);
        log_error("   Actual:   {}", received.digest);
        log_error("   File may be corrupted or tampered with");
        return was_interrupted();
    }
    log_info("{} checksum verified: {}", kind, received.digest);
    return {};
}

// Asked first: a large one takes an hour, and the driver's laps need room, too.
Result<> check_room(const Download& download, const fs::path& folder) {
    constexpr std::uint64_t for_laps = 200 << 20;
    std::error_code unknown;
    const std::uint64_t available = fs::space(folder, unknown).available;
    // A folder whose free space cannot be found out does not hold up the download. The first
    // comparison keeps the subtraction from wrapping; a file of 700 MB needs 900 MB free.
    if (unknown || (available >= for_laps && available - for_laps >= download.bytes)) return {};
    log_error("{} takes {} MB, and {} MB are free", download.filename, download.bytes >> 20, available >> 20);
    return fail_with(file_write, refusal("no_room"));
}

}

Result<> download_model(const Download& download, const fs::path& destination,
                        const OnReceived& on_received) {
    std::error_code unknown;
    if (!download.replaces && fs::exists(destination, unknown))
        return fail_with(already_exists, "Model already exists at: " + destination.string());
    log_info("Downloading {} ({})", download.name, download.filename);
    log_info("Destination: {}", destination.string());
    // The folder has to exist before its free space can be asked for and a temporary file made in
    // it.
    TRY(create_folder(destination.parent_path()));
    TRY(check_room(download, destination.parent_path()));

    auto file = platform::TemporaryFile::beside(destination);
    if (!file) return not_created("Failed to create temp file: {}", file.error().text);
    const Received received = TRY(stream_into(*file, download, on_received));
    // Flushed before the rename, so that a write that fails late is noticed while the destination
    // is still untouched.
    if (const auto flushed = file->flush(); !flushed) return not_written("{}", flushed.error().text);
    log_info("Download complete (pending verification): {}", destination.string());
    log_info("Total downloaded: {} MB", received.bytes >> 20);

    TRY(verify(download, received));
    if (const auto kept = file->rename_to(destination); !kept)
        return not_written("Failed to persist downloaded file to {}: {}", destination.string(),
                           kept.error().text);
    log_info("Persisted download to {}", destination.string());
    return {};
}

Result<std::string> file_digest(const fs::path& file, Digest::Kind kind) {
    Digest digest(kind);
    const auto read = platform::read_in_blocks(file, [&](std::string_view block) { digest.add(block); });
    if (read) return digest.finish_hex();
    // Only a failure to open the file counts as file_create; one in the middle of reading counts
    // as file_write.
    if (read.error().code == platform::opening)
        return not_created("Failed to open file for {}: {}", label_of(kind), read.error().text);
    return not_written("Failed to read file for {}: {}", label_of(kind), read.error().text);
}

Result<> create_folder(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return not_created("Failed to create directory: {}", error.message());
    return {};
}

std::string redact_urls(std::string_view text) {
    std::string redacted;
    while (!text.empty()) {
        // The nearer of the two schemes wins. With neither, the position is npos, so the rest of
        // the text is copied and the loop ends.
        const std::size_t address = std::min(text.find("http://"), text.find("https://"));
        redacted += text.substr(0, address);
        if (address == std::string_view::npos) break;
        redacted += "[url]";
        // The address ends before a closing bracket or white space, which stays in the text, or
        // else at the end of the text.
        text.remove_prefix(std::min(text.find_first_of(") \t\r\n", address), text.size()));
    }
    return redacted;
}

}
