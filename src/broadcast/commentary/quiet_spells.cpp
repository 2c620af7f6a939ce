/*
 * Chooses what the booth talks about while no calls are made, and turns the choice into phrase
 * pools and values. `pick` tries its subjects in a fixed order: a new leader, who need not wait
 * for quiet, then the time to go, the story of a car, the first five and last a general topic.
 * Older looks at the field give it the past to compare with, and `told_` remembers when each
 * subject had its turn. `hear` must learn of the calls made, or a leader already named would be
 * told again. The opening and the reply are both drawn from the one Discussion.
 */
#include "broadcast/commentary/quiet_spells.h"

#include "broadcast/commentary/car_history.h"
#include "broadcast/commentary/lines/english.h"
#include "broadcast/commentary/names.h"
#include "broadcast/commentary/race_facts.h"
#include "overlays/feeds/session.h"

#include <algorithm>
#include <array>

namespace commentary {
namespace {

// `quiet_ms` serves twice: as the silence needed after a call, and as the least age of a look that
// a car is compared with.
constexpr std::int64_t quiet_ms = 30'000, between_discussions_ms = 45'000, between_same_ms = 90'000,
                       between_stories_of_a_car_ms = 120'000;
// How long after the last wet frame the talk of track evolution is held back.
constexpr std::int64_t dries_ms = 900'000;
// A chase counts between 0.1 and 1.5 s when at least 0.3 s have been made up: 1,400 ms then and
// 1,100 now will do, 1,399 then will not.
constexpr std::uint32_t closest_gap_ms = 100, widest_gap_ms = 1'500, least_closing_ms = 300;
constexpr std::uint32_t on_his_tail_ms = 700;
// Nobody drives faster than that for a minute: the car ahead went off, or the game had only guessed the gap,
// as it does right after the start.
constexpr std::uint32_t most_closing_ms = 5'000;
// Asked of the places gained and of the cars passed alike.
constexpr std::uint16_t places_worth_telling = 2;
constexpr std::uint8_t green = 5;  // session phase

// What was never told counts as long past, so its subject is free at once. The difference is taken
// in 64 bits, because times before the start lie near minus a thousand million and would overflow
// 32 bits against a late session time.
bool has_passed(std::optional<EventTime> since, std::int64_t ms, EventTime now) {
    return !since || std::int64_t{now} - *since >= ms;
}

// ---- what a car has done since an older look --------------------------------------------------------------

// The oldest record of the car on track. Before the race has begun, it has no gap.
std::optional<CarRecord> oldest_look_at(const StandingsEntry& car, const FieldLooks& looks, EventTime now,
                                        bool with_gap = false) {
    // Relies on the history running from old to new: the first record that fits is kept, and each
    // neutralized look throws it away again. So the answer lies behind the last neutralized look
    // and is at least `quiet_ms` old, or there is none.
    std::optional<CarRecord> oldest;
    for (const CarRecord& then : car_history(looks, car.car_id, car.name))
        if (then.field->is_neutralized)
            oldest.reset();  // they have closed up since, and nobody had to fight for that
        else if (!oldest && then.car->on_track && (then.car->gap_ms || !with_gap)
                 && has_passed(then.field->at, quiet_ms, now))
            oldest = then;
    return oldest;
}

// Null when nobody has the place before his, or when that car is off the track or stands. The
// pointer leads into `look.cars` and is good only as long as the look lives.
const StandingsEntry* car_ahead_of(const StandingsEntry& car, const FieldLook& look) {
    const auto ahead = std::ranges::find_if(
        look.cars, [&](const StandingsEntry& row) { return row.race_position + 1 == car.race_position; });
    return ahead != look.cars.end() && ahead->on_track && !ahead->stands ? &*ahead : nullptr;
}

// Both looks must show him in the same place behind the same car, by number and name, and the two
// must be of one class. Otherwise a smaller gap may only mean that somebody else is now in front
// of him.
std::optional<ClosingIn> closing_in(const StandingsEntry& car, const FieldLooks& looks, EventTime now) {
    const auto then = oldest_look_at(car, looks, now, true);
    if (!car.gap_ms || !then || car.race_position != then->car->race_position) return {};
    const StandingsEntry *ahead = car_ahead_of(car, *looks.latest()),
                         *ahead_then = car_ahead_of(*then->car, *then->field);
    if (!ahead || !ahead_then || ahead->car_id != ahead_then->car_id || ahead->name != ahead_then->name
        || !overlays::are_of_one_class(car.car_class, ahead->car_class))
        return {};
    // Close behind at both looks is a story even when the gap hardly shrinks: 650 ms then and 600
    // now counts, though only 50 have been made up.
    const bool is_fight = std::max(*car.gap_ms, *then->car->gap_ms) <= on_his_tail_ms;
    // The least and the widest gap hold for a fight too; it is only let off the 300 ms to be made
    // up.
    if (*car.gap_ms < closest_gap_ms || *car.gap_ms > widest_gap_ms
        || (*then->car->gap_ms < *car.gap_ms + least_closing_ms && !is_fight)
        || *then->car->gap_ms > *car.gap_ms + most_closing_ms)
        return {};
    // The old gap goes along, since the reply tells how much has been made up.
    return ClosingIn{car, *ahead, *then->car->gap_ms};
}

// Whoever is beaten in a fight stays near for a while. Who spins, stops or leaves has lost it by himself.
bool has_lost_touch(const FieldLook& look, std::int32_t car_id) {
    // Adds up the gaps from car to car as far as the one asked for, so the rows must come in race
    // order. Gaps of 1,500, 1,200 and 1,600 ms make 4,300 for the fourth car, which is out of
    // touch. An unknown gap adds nothing.
    constexpr std::uint32_t most_in_a_fight_ms = 4'000;
    std::uint32_t behind_leader_ms = 0;
    for (const StandingsEntry& car : look.cars) {
        if (car.race_position > 1) behind_leader_ms += car.gap_ms.value_or(0);
        if (car.car_id == car_id) return car.stands || behind_leader_ms > most_in_a_fight_ms;
    }
    // Who is no longer in the look has lost touch as well.
    return true;
}

// Behind its clock a race goes on to the line. Of many minutes the viewers expect what the clock shows.
float ms_to_flag(const RaceFacts& facts, std::optional<std::int32_t> laps_to_begin) {
    // With 2 laps to begin, the leader a quarter round and a last lap of 90,000 ms, 2.75 laps or
    // 247,500 ms remain. That wins over a clock of 180,000. From ten minutes up, or without a lap
    // count or a plausible lap time, the clock stands as it is.
    constexpr float many = 600'000;
    const float clock = facts.frame.session.time_remaining_ms.value_or(0);
    if (clock <= 0 || clock >= many || !laps_to_begin) return clock;
    // The first car is taken for the leader, so a lap count must come with a field that is not
    // empty.
    const overlays::Car& leader = facts.field.cars.front();
    const auto lap = overlays::plausible(leader.last_lap_time_ms);
    const float laps = static_cast<float>(*laps_to_begin) + 1 - leader.lap_distance;
    return lap ? std::max(clock, laps * static_cast<float>(*lap)) : clock;
}

// "90 minutes", "five hours and 40 minutes"
std::string long_time(int minutes) {
    // Hours begin at 120 minutes. There nothing is left over and the minutes fall away, while 340
    // gives 5 hours and 40 minutes.
    constexpr int hour = 60;
    if (minutes < 2 * hour) return counted(minutes, "minute");
    const std::string hours = counted(minutes / hour, "hour");
    return minutes % hour ? hours + " and " + counted(minutes % hour, "minute") : hours;
}

// Empty when it is not known, or soon over
std::string time_to_go(const RaceFacts& facts) {
    constexpr float minute = 60'000;
    const telemetry::SessionContext& session = facts.frame.session;
    const auto laps = overlays::laps_to_begin(facts.field, session);
    // In the first half of a lap the leader still has that lap before him, so it is counted too:
    // with 5 to begin it is 6 at 0.3 of the lap and 5 at 0.7. With one or none to begin nothing is
    // said.
    if (session.total_race_laps && laps) {
        const bool has_just_begun_one = facts.field.cars.front().lap_distance < 0.5F;
        return *laps > 1 ? counted(*laps + int{has_just_begun_one}, "lap") : "";
    }
    // Rounded to whole minutes before the test: 90,000 ms become 2 and are told, 80,000 become 1
    // and are not.
    const auto minutes = static_cast<int>(std::round(ms_to_flag(facts, laps) / minute));
    return minutes > 1 ? long_time(minutes) : "";
}

// Side by side they may have changed places before the order is told.
bool is_podium_in_doubt(const FieldLook& look) {
    // The fourth is looked at too, since he may take the third place. An empty optional is less
    // than any number, so the gap must also be known.
    constexpr std::uint32_t side_by_side_ms = 200;
    return std::ranges::any_of(look.cars, [&](const StandingsEntry& car) {
        return car.race_position > 1 && car.race_position <= 4 && car.on_track && car.gap_ms < side_by_side_ms
               && car.gap_ms;
    });
}

// ---- racing in general ------------------------------------------------------------------------------------

struct Topic {
    // Names of phrase pools: what the lead begins with, and what the analyst answers.
    std::string_view opening, reply;
};
// EvergreenTopic carries an index into this table. The last two entries are kept for their own
// moments and must stay at the end, and track evolution must stay second, or the constants below
// point at the wrong topics.
constexpr std::array topics = {
    Topic{"evergreen_tires", "evergreen_tires_reply"},
    Topic{"evergreen_track_evolution", "evergreen_track_evolution_reply"},
    Topic{"evergreen_traffic", "evergreen_traffic_reply"},
    Topic{"evergreen_fuel", "evergreen_fuel_reply"},
    Topic{"evergreen_consistency", "evergreen_consistency_reply"},
    Topic{"evergreen_track_character", "evergreen_track_character_reply"},
    Topic{"evergreen_strategy", "evergreen_strategy_reply"},
    Topic{"evergreen_concentration", "evergreen_concentration_reply"},
    Topic{"evergreen_pre_start", "evergreen_pre_start_reply"},
    Topic{"evergreen_safety_car", "evergreen_safety_car_reply"},
};
// Of the ten topics, `pre_start` is 8 and `behind_safety_car` 9, so the free draw is left with 0
// to 7.
constexpr std::uint8_t track_evolution = 1, pre_start = topics.size() - 2,
                       behind_safety_car = topics.size() - 1;

}

// ---- the pick ---------------------------------------------------------------------------------------------

void QuietSpells::hear(const CommentaryJob& call, const FieldLooks& looks) {
    // Stops are noted before the leader is asked for, as a later change of the lead needs them
    // even if no leader was known yet. The first leader comes from the looks alone; the calls only
    // replace him.
    if (const auto* stop = std::get_if<PitEntry>(&call.what)) told_.stops[stop->car] = call.event_time;
    if (!told_.leader) return;
    if (const auto* pass = std::get_if<Overtake>(&call.what); pass && pass->to == 1) told_.leader = pass->car;
    if (const auto* shown = std::get_if<LeaderOnCamera>(&call.what)) told_.leader = shown->car;
    if (const auto* last_lap = std::get_if<LastLap>(&call.what)) told_.leader = last_lap->car;
    // A stop without a penalty also names who leads behind it, so he is no news when he takes
    // over.
    if (const auto* stop = std::get_if<PitEntry>(&call.what); stop && !stop->penalty)
        if (const auto* next = leader_behind_stop(looks, call.event_time, stop->driver, stop->car))
            told_.leader = next->car_id;
}

std::optional<Discussion> QuietSpells::pick(EventTime now, const RaceFacts& facts, const FieldLooks& looks,
                                            const Stewards& stewards) {
    // An unknown phase becomes 0 and ends the search below.
    const std::uint8_t phase = facts.phase.value_or(0);
    // Where the clock ends a race, the session is over while they drive it.
    const bool is_last_lap = overlays::laps_to_begin(facts.field, facts.frame.session) == 0;
    // Noted ahead of the returns, so that rain counts even if nothing is said this time.
    if (facts.frame.is_wet()) told_.wet_track = now;
    const bool is_won = !facts.memory.session.finish.finished().empty();  // some games go on with their phase
    if (!facts.is_race() || phase < 2 || (phase > green && !is_last_lap) || is_won || !looks.latest())
        return {};
    // Comes before the tests for quiet: a new leader waits neither for silence nor for the pause
    // between discussions.
    if (phase >= green)
        if (auto news = pick_new_leader(now, looks)) return news;
    // Before the first call the quiet is counted from the oldest look. Left empty it would count
    // as long past, and the talk would begin at once.
    if (!told_.call) told_.call = looks.all().front()->at;
    if (!has_passed(told_.call, quiet_ms, now) || !has_passed(told_.discussion, between_discussions_ms, now))
        return {};

    // Before green only the general topic is left. Under neutralization the stories of cars are
    // skipped, and on the last lap the general topic.
    std::optional<Discussion> found;
    if (phase >= green) {
        found = pick_time_to_go(now, facts);
        if (!found && !facts.is_neutralized()) found = pick_car_story(now, looks, stewards);
        if (!found) found = pick_first_five(now, facts, is_last_lap, stewards);
    }
    if (!found && !is_last_lap) found = pick_topic(now, facts);
    if (!found) return {};
    // Set only when something was found, so an empty search costs no pause and the next tick may
    // try again.
    told_.discussion = now;
    found->cars = car_list(facts.field);
    found->track = facts.track;
    return found;
}

std::optional<Discussion> QuietSpells::pick_time_to_go(EventTime now, const RaceFacts& facts) {
    constexpr std::int64_t seldom = 300'000;
    // The first time only starts the count, so the time to go is not told until five minutes after
    // it was first asked for.
    if (!told_.time_to_go) told_.time_to_go = now;
    if (!has_passed(told_.time_to_go, seldom, now)) return {};
    std::string left = time_to_go(facts);
    // Nothing is noted here, so it is asked again at the next chance and not five minutes later.
    if (left.empty()) return {};
    told_.time_to_go = now;
    return Discussion{TimeToGo{std::move(left)}, now};
}

std::optional<Discussion> QuietSpells::pick_car_story(EventTime now, const FieldLooks& looks,
                                                      const Stewards& stewards) {
    const FieldLook& field = *looks.latest();
    // The first car with a story wins, so those further up in the look go before the others.
    for (const StandingsEntry& car : field.cars) {
        const auto told = told_.cars.find(car.car_id);
        if (!car.on_track || car.stands || stewards.has_disqualified(car.car_id)
            || (told != told_.cars.end() && !has_passed(told->second, between_stories_of_a_car_ms, now)))
            continue;
        const auto then = oldest_look_at(car, looks, now);
        if (!then) continue;
        std::optional<Discussion> story;
        // From eighth to sixth is enough only if `cars_passed` counts two as well; otherwise the
        // climb is dropped and a chase is looked for.
        if (then->car->race_position >= car.race_position + places_worth_telling
            && cars_passed(car, *then, looks) >= places_worth_telling)
            story = {PositionsGained{car, then->car->race_position}, now};
        else if (const auto chase = closing_in(car, looks, now);
                 chase && !stewards.has_disqualified(chase->ahead.car_id))
            story = {*chase, now};
        if (!story) continue;
        // Only the car the story is about is marked, not the one it chases, which may still have a
        // story of its own.
        told_.cars[car.car_id] = now;
        return story;
    }
    return {};
}

std::optional<Discussion> QuietSpells::pick_first_five(EventTime now, const RaceFacts& facts,
                                                       bool is_last_lap, const Stewards& stewards) {
    // Nothing else is worth a word then, and nobody wants to miss who wins.
    const std::int64_t pause =
        is_last_lap && !facts.is_neutralized() ? between_discussions_ms : between_same_ms;
    // The returns below leave `told_.first_five` alone, so a rundown put off for them is tried
    // again as soon as `pick` gets here.
    if (!has_passed(told_.first_five, pause, now)) return {};
    const FieldLook look = look_at(facts.field, now);
    if (is_podium_in_doubt(look)) return {};
    // Cars off the track are passed over and the next move up, so the five need not hold the
    // places one to five.
    TopFiveRundown rundown;
    for (const StandingsEntry& car : look.cars)
        if (car.on_track && rundown.cars.size() < 5) rundown.cars.push_back(car);
    if (rundown.cars.size() < 2) return {};
    const auto is_out = [&](const StandingsEntry& car) { return stewards.has_disqualified(car.car_id); };
    // One disqualified car among them puts off the whole rundown, as leaving him out would show a
    // gap in the order.
    if (std::ranges::any_of(rundown.cars, is_out)) return {};
    if (facts.is_neutralized())
        for (StandingsEntry& car : rundown.cars) car.gap_ms.reset();  // else it sounds like a fight
    told_.first_five = now;
    return Discussion{std::move(rundown), now};
}

// Once he has led for two looks: side by side they may change places again.
std::optional<Discussion> QuietSpells::pick_new_leader(EventTime now, const FieldLooks& looks) {
    // The last two looks must agree on the leader, so there have to be two.
    if (looks.all().size() < 2) return {};
    const auto leader = [](const FieldLook& look) { return find_standings_row_by_position(look, 1); };
    const StandingsEntry *first = leader(*looks.latest()), *before = leader(*looks.all().end()[-2]);
    if (!first || !before || first->car_id != before->car_id) return {};
    // The new leader is remembered even where the news is dropped below, so the same change is not
    // weighed twice. The first leader ever seen is only noted.
    const auto told = std::exchange(told_.leader, first->car_id);
    if (!told || told == first->car_id) return {};
    TopFiveRundown news{.cars = {*first}, .leader_is_new = true};
    const auto& cars = looks.latest()->cars;
    const auto old = std::ranges::find(cars, *told, &StandingsEntry::car_id);
    // An old leader who is off the track is told as stopped. If a call of his stop is less than
    // two minutes old, the opening speaks of what it costs him and not of the stop itself.
    if (old != cars.end() && !old->on_track) {
        constexpr std::int64_t longest_stop_ms = 120'000;
        const auto call = told_.stops.find(old->car_id);
        news.stopped_leader = *old;
        news.stop_was_called = call != told_.stops.end() && !has_passed(call->second, longest_stop_ms, now);
    }
    if (looks.latest()->is_neutralized && !news.stopped_leader) return {};  // nobody has passed him
    // Inherited when the old leader stands, is gone from the look or is more than 4 s behind; the
    // analyst then has no reply about a pass.
    news.is_inherited = has_lost_touch(*looks.latest(), *told);
    // Counts as a rundown too, so the first five do not follow right behind it.
    told_.discussion = told_.first_five = now;
    return Discussion{std::move(news), now};
}

std::optional<Discussion> QuietSpells::pick_topic(EventTime now, const RaceFacts& facts) {
    if (!has_passed(told_.topic, between_same_ms, now)) return {};
    // Set before the draw, so a topic refused for the wet track uses up this turn and the next
    // waits its 90 s.
    told_.topic = now;
    if (facts.phase < green) return Discussion{EvergreenTopic{pre_start}, now};
    if (facts.is_neutralized()) return Discussion{EvergreenTopic{behind_safety_car}, now};
    // Draws without repeating the last one: of 8 topics 7 remain, and a draw at or above the last
    // moves up by one. If the last was 3, a draw of 2 stays 2, 3 becomes 4 and 6 becomes 7.
    const int others = told_.last_topic ? pre_start - 1 : pre_start;
    auto topic = static_cast<std::uint8_t>(std::uniform_int_distribution(0, others - 1)(chance_));
    if (told_.last_topic && topic >= *told_.last_topic) ++topic;
    told_.last_topic = topic;
    // Rain washes it clean, and not every game tells when it is dry again.
    if (topic == track_evolution && !has_passed(told_.wet_track, dries_ms, now)) return {};
    return Discussion{EvergreenTopic{topic}, now};
}

// ---- its lines --------------------------------------------------------------------------------------------

namespace {

std::string seconds(std::int64_t gap_ms) { return gap_seconds_text(static_cast<std::int32_t>(gap_ms)); }

// What is said of it, on either side of the booth
struct Lines {
    // Visits the pick of a Discussion. `is_reply` chooses the pool and, in a chase, also which
    // number of seconds is told.
    settings::CarNaming naming;
    bool is_reply;

    std::optional<Phrase> phrase(std::string_view opening, std::string_view reply, NamedValues values) const {
        // The pool's name is the key as well, so the opening and the reply have different keys.
        const std::string_view pool = is_reply ? reply : opening;
        return Phrase{.key = pool, .pools = {pool}, .values = std::move(values)};
    }

    std::optional<Phrase> operator()(const PositionsGained& climb) const {
        // From ninth to sixth gives 3 places. Without the test a `from` below `to` would wrap
        // round in 16 bits to a huge number.
        const std::uint16_t from = climb.from, to = climb.car.race_position;
        return phrase("recovery", "recovery_reply",
                      {{"car", standings_driver_reference(climb.car, naming)},
                       {"from", english_ordinal_words(from)},
                       {"to", english_ordinal_words(to)},
                       {"places", place_count_words(static_cast<std::uint16_t>(from > to ? from - to : 0))}});
    }
    std::optional<Phrase> operator()(const ClosingIn& chase) const {
        // Without a gap there are no seconds to tell, so no phrase comes back.
        if (!chase.chasing.gap_ms) return {};
        const std::int64_t gap = *chase.chasing.gap_ms;
        // The same 300 ms as in `closing_in` part the two: 1,400 to 1,100 ms is a battle, 650 to
        // 600 a fight. In that battle the lead tells the gap of 1,100 and the analyst the 300 made
        // up.
        const bool is_closing = chase.old_gap_ms >= *chase.chasing.gap_ms + least_closing_ms;
        return phrase(is_closing ? "battle" : "fight", is_closing ? "battle_reply" : "fight_reply",
                      {{"chaser", standings_driver_reference(chase.chasing, naming)},
                       {"ahead", standings_driver_reference(chase.ahead, naming)},
                       {"position", english_ordinal_words(chase.ahead.race_position)},
                       {"seconds", seconds(is_reply ? chase.old_gap_ms - gap : gap)}});
    }
    std::optional<Phrase> operator()(const TopFiveRundown& rundown) const {
        if (!rundown.leader_is_new) return {};  // the language model's
        if (const auto& stopped = rundown.stopped_leader)
            return phrase(rundown.stop_was_called ? "stop_costs_lead" : "pit_entry_lead", "pit_stop_reply",
                          {{"driver", standings_driver_reference(*stopped, naming)},
                           {"next", standings_driver_reference(rundown.cars.front(), naming)}});
        if (is_reply && rundown.is_inherited) return {};
        return phrase("new_leader", "overtake_lead_reply",
                      {{"driver", standings_driver_reference(rundown.cars.front(), naming)}});
    }
    std::optional<Phrase> operator()(const TimeToGo& race) const {
        return phrase("time_to_go", "time_to_go_reply", {{"left", race.left}});
    }
    std::optional<Phrase> operator()(EvergreenTopic topic) const {
        // `at` throws for a number beyond the table.
        const Topic& about = topics.at(topic.number);
        return phrase(about.opening, about.reply, {});
    }
};

}

std::optional<Phrase> rundown_lines(const FieldLooks& looks, settings::CarNaming naming) {
    if (!looks.latest()) return {};
    NamedValues names;
    // The place follows from the names found so far, 1 to 3. One place without a car gives no
    // phrase at all, as the sentence needs all three.
    for (const char* name : {"first", "second", "third"}) {
        const auto place = static_cast<std::uint16_t>(names.size() + 1);
        const StandingsEntry* car = find_standings_row_by_position(*looks.latest(), place);
        if (!car) return {};
        names.push_back({name, standings_driver_reference(*car, naming)});
    }
    return Phrase{.key = "rundown", .pools = {"rundown"}, .values = std::move(names)};
}

std::optional<Phrase> discussion_lines(const Discussion& discussion, settings::CarNaming naming) {
    return std::visit(Lines{naming, false}, discussion.pick);
}

std::optional<Phrase> discussion_reply_lines(const Discussion& discussion, settings::CarNaming naming) {
    return std::visit(Lines{naming, true}, discussion.pick);
}

}
