"""Only ACC lets the program choose its picture. In the other games somebody sits at the game's own keys: he knows the race
and shows what a broadcaster would."""

SHORTEST, ORDINARY = 9, 20  # s of a shot
ANY_MOMENT, NO_FIGHT = 0.3, 1.5  # s to the car ahead
LAST_TENTH = 0.9


def progress(car):
    return car["laps"] + car["fraction"]


def races(car):
    return car["place"] == "track" and car["kmh"] > 30 and not car["finished"]


class Cameraman:
    """Of one session: a race over so many laps, or a qualifying."""

    def __init__(self, laps=None):
        self.laps = laps
        self.car, self.since, self.is_urgent = None, float("-inf"), False
        self.shown_at, self.reacted_to, self.in_pits = {}, set(), set()
        self.fractions, self.crossings = {}, {}

    def watch(self, now, happenings):
        """The car to show from now on."""
        order = sorted(now["cars"], key=lambda car: car["position"])
        self.count_crossings(order)
        chosen, is_urgent = self.urgent(order, now, happenings) or (None, False)
        shown_for = now["time"] - self.since
        if chosen is None and shown_for >= SHORTEST:
            chosen = self.idle(order, now, shown_for)
        if chosen is not None and chosen != self.car:
            self.car, self.since, self.is_urgent = chosen, now["time"], is_urgent
        self.shown_at[self.car] = now["time"]
        return self.car

    def count_crossings(self, order):
        """Of the line, since each left his garage: the lap behind the first one is fast."""
        for car in order:
            id, fraction = car["car"], car["fraction"]
            is_new_lap = self.fractions.get(id, 0) - fraction > 0.5
            self.crossings[id] = 0 if car["place"] == "box" else self.crossings.get(id, 0) + is_new_lap
            self.fractions[id] = fraction

    def urgent(self, order, now, happenings):
        if not self.laps:
            return None
        leader = order[0]
        if -0.1 < progress(leader) < 0.12:  # he stands in front, leads them to the start, and away from it
            return leader["car"], True
        home = [car for car in order if car["finished"]]
        for car in order[:3] if home else order[:1]:
            is_last_lap = home or car["laps"] + 1 >= self.laps or now["time_left"] <= 0
            if is_last_lap and races(car) and car["fraction"] > LAST_TENTH:
                return car["car"], True
        news = [each for each in happenings if each["what"] == "accident" and each["at"] not in self.reacted_to]
        self.reacted_to |= {each["at"] for each in news}
        if news and (not self.is_urgent or now["time"] - self.since >= SHORTEST):
            return news[-1]["car"], True
        return None

    def idle(self, order, now, shown_for):
        if not self.laps:
            return self.of_qualifying(order, shown_for)
        if not now["started"]:  # down the grid
            return next((car["car"] for car in order if car["car"] not in self.shown_at), None) if shown_for > ORDINARY else None
        stops = [car["car"] for car in order[:5] if car["place"] != "track" and car["car"] not in self.in_pits]
        self.in_pits = {car["car"] for car in order if car["place"] != "track"}
        if stops and not order[0]["finished"]:
            return stops[0]
        racing = [car for car in order if races(car)]
        if shown_for < ORDINARY:
            racing = [car for car in racing if car["position"] <= 10 and self.gap(car, order) < ANY_MOMENT]
        return min(racing, key=lambda car: self.price(car, order, now, shown_for), default={"car": None})["car"]

    def gap(self, car, order):
        ahead = order[car["position"] - 2] if car["position"] > 1 else None
        return min((progress(ahead) - progress(car)) * (car["best"] or 140), NO_FIGHT) if ahead and races(ahead) else NO_FIGHT

    def price(self, car, order, now, shown_for):
        """Who is close to the car ahead, near the front before all others, and now and then the leader. Less is better."""
        gap = self.gap(car, order)
        is_hot = gap < ANY_MOMENT
        if car["car"] == self.car:
            boredom = shown_for / 100 if is_hot else 3
        else:
            boredom = max(45 - now["time"] + self.shown_at.get(car["car"], float("-inf")), 0) / (120 if is_hot else 30)
        return gap + 0.1 * car["position"] + boredom - (car["position"] == 1)

    def of_qualifying(self, order, shown_for):
        """Who ends a fast lap, the quickest before all others."""
        ending = [car["car"] for car in order if races(car) and car["fraction"] > LAST_TENTH and self.crossings[car["car"]] == 1]
        if self.car in ending or not ending and shown_for < ORDINARY:
            return None
        unseen = sorted((car["car"] for car in order if races(car)), key=lambda car: self.shown_at.get(car, float("-inf")))
        return next(iter(ending or unseen), order[0]["car"])
