#include "liveries/service.h"

#include "account/envelope.h"
#include "base/record/json.h"
#include "base/texts.h"

namespace liveries {
namespace {

using namespace std::chrono_literals;

constexpr auto connect_limit = 10s;

struct Request {
    std::string key_1, key_2;
    std::optional<std::string> community_id;
};
constexpr auto description(Of<Request>) {
    return record("Request", field<&Request::key_1>(), field<&Request::key_2>(),
                  field<&Request::community_id>("communityId", only_if_present));
}

struct DriverInfo {
    bool verified = false;
    std::optional<std::string> first_name, last_name;
    std::optional<double> elo, sr;
    std::vector<Community> communities;
};
constexpr auto description(Of<DriverInfo>) {
    using D = DriverInfo;
    return record("DriverInfo", field<&D::verified>(required), field<&D::first_name>(also("firstName")),
                  field<&D::last_name>(also("lastName")), field<&D::elo>(), field<&D::sr>(),
                  field<&D::communities>());
}

struct SubmissionsResponse {
    std::vector<LiverySubmission> submissions;
};
constexpr auto description(Of<SubmissionsResponse>) {
    return record("SubmissionsResponse", field<&SubmissionsResponse::submissions>(required));
}

account::ServiceCall question(std::string path, const account::AccountKeys& keys,
                              std::optional<std::string> community = {}) {
    return {.path = std::move(path), .json = to_json(Request{keys.key_1, keys.key_2, std::move(community)})};
}

// The envelope says whether it worked, whatever the status.
template <class Data>
Result<Data> ask(const account::Service& service, account::ServiceCall call,
                 Result<Data> without_data = fail("No data in response")) {
    const bool is_upload = !call.form.empty();
    call.time_limit = 30s;
    call.connect_limit = connect_limit;
    const auto reply = account::call_service(service, std::move(call));
    if (!reply) return fail("{} failed: {}", is_upload ? "Upload" : "Request", reply.error().text);
    auto envelope = reply->body.and_then(from_json<account::Envelope<Data>>);
    if (!envelope) return fail("Failed to parse response: {}", envelope.error().text);
    if (!envelope->success)
        return fail("{}", envelope->error.value_or(is_upload ? fmt::format("HTTP {}", reply->status)
                                                             : "Unknown error"));
    if (!envelope->data) return without_data;
    return std::move(*envelope->data);
}

}

Result<std::vector<Community>> LiveryServiceClient::fetch_communities() const {
    return TRY(ask<DriverInfo>(service, question("/cxl/driverinfo", keys))).communities;
}

Result<CommunityManifest> LiveryServiceClient::fetch_community_manifest(
    const std::string& community_id) const {
    return ask<CommunityManifest>(service, question("/cxl/liveries/community-manifest", keys, community_id));
}

Result<std::vector<LiverySubmission>> LiveryServiceClient::list_my_submissions(
    const std::optional<std::string>& community_id) const {
    return TRY(ask<SubmissionsResponse>(service, question("/cxl/liveries/my-submissions", keys, community_id),
                                        {}))
        .submissions;
}

Result<UploadResponse> LiveryServiceClient::upload_livery_bundle(const Entry& entry,
                                                                 std::string_view bundle) const {
    const std::string number = std::to_string(entry.race_number.value_or(0));
    std::vector<platform::FormPart> form{{"key_1", keys.key_1},
                                         {"key_2", keys.key_2},
                                         {"communityId", entry.community_id},
                                         {"carModel", entry.car_model}};
    if (entry.team_name) form.push_back({"teamName", *entry.team_name});
    if (entry.race_number) form.push_back({"raceNumber", number});
    form.push_back({"liveryBundle", bundle, "livery.zip", "application/zip"});
    return ask<UploadResponse>(service, {.path = "/cxl/liveries/upload", .form = std::move(form)});
}

Result<std::string> LiveryServiceClient::download_livery_bundle(const std::string& address) const {
    constexpr std::uint64_t most_mb = 100, most = most_mb << 20;
    std::string bundle;
    std::uint64_t size = 0;
    const auto receive = [&](std::string_view piece, std::uint64_t announced) {
        size = std::max<std::uint64_t>(announced, bundle.size() + piece.size());
        if (size > most) return false;
        if (bundle.empty()) bundle.reserve(announced > 0 ? announced : most);  // growing would hold it twice
        bundle += piece;
        return true;
    };
    const auto got = platform::http_stream({.address = address,
                                            .receive = receive,
                                            .connect_limit = connect_limit,
                                            .time_limit = 120s,
                                            .takes_plain_http = true});
    if (!got) return fail("Download failed: {}", got.error().text);
    if (!account::is_success(got->status))
        return fail("{}",
                    texts.translate("cmd.download_http_failed", {{"status", std::to_string(got->status)}}));
    if (size > most) return fail("Bundle too large: {} bytes (max {} MB)", size, most_mb);
    if (!got->body) return fail("Failed to read response: {}", got->body.error().text);
    return bundle;
}

}
