#!/usr/bin/env python3
"""make_setup_tables.py SHEETS OUT: the car catalogue and the baseline setups, from the three sheets."""
import json
import sys
from pathlib import Path

# What a preset adds to a car's start, in clicks
PRESETS = {
    "safe": {"wing": 1, "tc": 1, "abs": 1, "springs": -1, "bars": (0, -1)},
    "aggressive": {"wing": -1, "tc": -1, "springs": 1, "bars": (0, 1)},
    "wet": {"wing": 2, "tc": 2, "abs": 4, "springs": -2, "bars": (-1, -2), "dampers": -2, "height": 4},
}
WET_PSI = (27.5, 27.0)
DAMPERS = ("slow_bump", "fast_bump", "slow_rebound", "fast_rebound")
USUAL_SPEED = 160  # km/h, at which a start fits as it is

# The last clicks of the simulators that publish no ranges, as in game_limits.json
ANY_CAR = {"wing": 20, "height": 15, "bars": 20, "springs": 25, "dampers": 20, "tc": 10, "abs": 10}


def cell(text):
    if text == "none":
        return None
    if "/" in text:
        return tuple(map(cell, text.split("/")))
    try:
        return json.loads(text)
    except ValueError:
        return text


def read_sheet(path):
    """{table: {first cell: {column: cell}}}, without the cells that say "-"."""
    tables, columns = {}, None
    for line in path.read_text().splitlines():
        cells = line.split()
        if not cells or line.startswith("#"):
            continue
        if line.startswith("["):
            table, columns = tables.setdefault(line.strip("[]"), {}), None
        elif columns is None:
            columns = cells
        else:
            table[cells[0]] = {name: cell(text) for name, text in zip(columns, cells, strict=True) if text != "-"}
    return tables


def axles(value):
    return value if isinstance(value, tuple) else (value, value)


def wheels(value):
    front, rear = axles(value)
    return [front, front, rear, rear]


def each_axle(function, value, *others):
    both = tuple(map(function, *map(axles, (value, *others))))
    return both if any(isinstance(each, tuple) for each in (value, *others)) else both[0]


def within(value, low, high):
    return each_axle(lambda v, least, most: max(least, min(v, most)), value, low, high)


def moved(value, by, last):
    """Within the car's clicks."""
    return within(each_axle(int.__add__, value, by), 0, last)


def row_of(table, car):
    return {**table[car["class"]], **table.get(car["car"], {})}


def start_of(table, car, engines):
    start = row_of(table, car)
    if car["car"] not in table:
        engine = engines[car["engine"]]
        start["bias"] += engine["bias"]
        start["bars"] = moved(start["bars"], engine["bars"], ANY_CAR["bars"])
    return start


def acc_last(cars, car, drivers):
    """The last click of each setting: at least the one that somebody drives, and for the wing just that."""
    last = row_of(cars["acc_ranges"], car)
    last.update({name: last["dampers"] for name in DAMPERS})
    for name, used in drivers.items():
        if name == "wing":
            last[name] = used["most"]
        elif name in last and name != "steering":
            last[name] = each_axle(max, last[name], used["most"])
    return last


def acc_start(cars, car, drivers):
    """That of the class, or the middle of what drivers use."""
    start = {"splitter": 0, **start_of(cars["acc_start"], car, cars["engines"])}
    start.update({name: start["dampers"] for name in DAMPERS})
    start.update({name: used["middle"] for name, used in drivers.items() if name not in ("toe", "bias")})
    if drivers:
        low, _, click = span(car["bias"])
        start["bias"] = (low + click * drivers["bias"]["middle"]) / 10 - car["bias_offset"]
        start["toe"] = each_axle(int.__sub__, drivers["toe"]["middle"], car["zero_toe"])
    return start


def for_track(track, wing_clicks):
    speed = 3.6 * track["length"] / track["lap"]
    return {"wing": round(wing_clicks * (USUAL_SPEED - speed) / 100), "height": track["kerbs"] + track["bumps"],
            "springs": -(track["bumps"] // 2), "fast_bump": -track["kerbs"]}


def tuned(start, last, *changes):
    setup = dict(start)
    for change in changes:
        for name, by in change.items():
            is_not_fitted = name in ("tc", "abs") and start[name] == 0
            if name in setup and not is_not_fitted:
                setup[name] = moved(setup[name], by, last[name])
    return setup


def span(text):
    """"640..850:2" is (640, 850, 2)."""
    ends, _, click = text.partition(":")
    return (*map(int, ends.split("..")), int(click or 1))


def acc_ranges(car, last):
    def up_to(value, **more):
        tops = axles(value) if len(set(axles(value))) > 1 else axles(value)[:1]
        return [{"max": top, "implicit_zero_min": True, **more} for top in tops]

    def between(text, **more):
        return [dict(zip(("min", "max", "click"), span(text)), **more)]

    ranges = {name: up_to(last[column]) for name, column in {
        "rear_wing": "wing", "ride_height": "height", "camber": "camber", "caster": "caster",
        "wheel_rate": "springs", "bump_stop_rate": "stop_rate", "bump_stop_window": "stop_window",
        "bump_slow": "slow_bump", "rebound_slow": "slow_rebound", "bump_fast": "fast_bump",
        "rebound_fast": "fast_rebound", "diff_preload": "preload", "tc": "tc", "tc2": "tc2", "abs": "abs"}.items()}
    for name, column in {"brake_duct": "ducts", "toe": "toe", "arb": "bars"}.items():
        for place, top in zip(("front", "rear"), axles(last[column])):
            ranges[f"{name}_{place}"] = up_to(top)
    for name in ("ride_height", "camber", "toe_front", "toe_rear"):
        ranges[name] = [{"min": 0, **each} for each in ranges[name]]
    splitter = last["splitter"]
    return {**ranges,
            "front_splitter": up_to(0 if splitter == "0?" else splitter, implicit_zero_min=splitter == 0),
            "ecu_map": up_to(last["ecu"], implicit_zero_min=False),
            "steer_ratio": between(last["steering"]), "fuel": between(last["fuel"]),
            "tyre_pressure": between(last["pressure"], scale=0.1), "brake_bias": between(car["bias"], scale=0.1),
            "brake_torque": up_to(20), "brake_pads": up_to(3), "tyre_set": up_to(49)}


def acc_ids(car):
    return [name for name in (car["car"], car["also_called"]) if name]


def acc_cars(cars, drivers):
    def scale(base, per_click):
        return None if base is None else {"base": base, "per_click": per_click}

    for car in cars["acc_cars"].values():
        last, shown = acc_last(cars, car, drivers.get(car["car"], {})), row_of(cars["acc_shown"], car)
        front, rear = axles(shown["height"])
        yield {"ids": acc_ids(car), "zero_toe": wheels(car["zero_toe"]), "brake_bias_offset": car["bias_offset"],
               "ranges": acc_ranges(car, last), "hidden_ride_heights": car["hidden_heights"],
               "axle_pressure_offsets": car["pressure_offsets"],
               "display": {"ride_height_front": scale(front, 1), "ride_height_rear": scale(rear, 1),
                           "bump_stop_window": [scale(base, 1) for base in wheels(shown["stop_window"])],
                           "diff_preload": scale(shown["preload"], 10) if last["preload"] else None}}


def acc_tuned(last, start, drivers, track, preset):
    changes, weather = for_track(track, last["wing"]), dict(PRESETS[preset])
    weather.update({name: weather.get("dampers", 0) for name in DAMPERS})
    if not drivers:
        return tuned(start, last, changes, weather)
    on_track = drivers.get(f"wing@{track['track']}")
    if on_track:
        start, changes = {**start, "wing": on_track["middle"]}, {**changes, "wing": 0}
    s = tuned(start, last, changes)
    for name, used in drivers.items():  # the track moves nothing to where hardly anybody drives
        if name in changes and name != "toe":
            s[name] = within(s[name], used["low"], used["high"])
    return s if preset == "safe" else tuned(s, last, weather)


def acc_setup(car, last, start, drivers, track, preset):
    """Records as arrays, in the order of baselines/acc_baseline.h: with keys the table is three times as long."""
    s = acc_tuned(last, start, drivers, track, preset)
    is_wet = preset == "wet"
    pressure = [round(psi * 10) - span(last["pressure"])[0] for psi in wheels(WET_PSI if is_wet else s["pressure"])]
    low, high, click = span(car["bias"])
    bias = moved(round(((s["bias"] + car["bias_offset"]) * 10 - low) / click), 0, (high - low) // click)
    toe = moved(car["zero_toe"], s["toe"], last["toe"])
    (front, rear), hidden = s["height"], car["hidden_heights"] or s["height"]
    nothing = [0] * 4
    basic = [[int(is_wet), pressure],
             [wheels(s["camber"]), wheels(toe), nothing, nothing, s["caster"], s["caster"], s["steering"]],
             [s["tc"], s["tc2"], s["abs"], s["ecu"]],
             [60, 0, 0, 0, 0, [], round(s["thirst"] * track["lap"] / 60, 2)]]
    advanced = [[*s["bars"], wheels(s["springs"]), wheels(s["stop_rate"]), wheels((0, 10)),
                 wheels(s["stop_window"]), 20, bias],
                [wheels(s[name]) for name in DAMPERS],
                [[front, hidden[0], rear, hidden[1]], nothing, s["splitter"], s["wing"], s["ducts"]],
                [moved(s["preload"], 0, last["preload"])]]
    return [car["car"], basic, advanced, 0, ["estimated"]]


def entries(tracks, game, presets, make):
    return [{"Key": f"{name}_{preset}", "Value": make(track, preset)}
            for name, track in tracks.items() if game is None or game in (track["games"] or "").split(",")
            for preset in presets]


def acc_baselines(cars, tracks, drivers):
    for car in cars["acc_cars"].values():
        used = drivers.get(car["car"], {})
        last, start = acc_last(cars, car, used), acc_start(cars, car, used)
        setups = entries(tracks, "acc", PRESETS, lambda track, preset: acc_setup(car, last, start, used, track, preset))
        yield from ((name, setups) for name in acc_ids(car))


def by_wheel(prefix, value):
    return {f"{prefix}_{wheel}": each for wheel, each in zip(("lf", "rf", "lr", "rr"), wheels(value))}


def common(name, s):
    return {"car": name, "fuel": s["fuel"], "tyre_compound": 0, "tc": s["tc"], "abs": s["abs"], "diff_coast": 0,
            "arb_front": s["bars"][0], "arb_rear": s["bars"][1]}


def clicked(name, s, track, preset):
    """What LMU and RaceRoom share. Nobody reads the zeros."""
    return {**common(name, s), "track": track["track"], "variant": preset, "front_wing": 0, "rear_wing": s["wing"],
            "diff_preload": s["preload"], "diff_power": 0, "brake_bias": 0, "engine_map": 0}


def lmu_setup(car, start, track, preset):
    s = tuned(start, ANY_CAR, for_track(track, 10), PRESETS[preset])
    per_wheel = {"spring": s["springs"], "ride_height": s["height"], "camber": s["camber"], "toe": s["toe"],
                 "pressure": 0, "slow_bump": s["dampers"], "slow_rebound": s["dampers"]}
    return {**clicked(car["car"], s, track, preset), "brake_pressure": s["brakes"],
            **{name: wheels(value) for name, value in per_wheel.items()}}


def raceroom_setup(start, track, preset):
    s = tuned(start, ANY_CAR, for_track(track, 15), PRESETS[preset])
    pressure = tuple(round((psi - 20) * 2) for psi in WET_PSI) if preset == "wet" else s["pressure"]
    return {**clicked(s["car"], s, track, preset), "brake_pressure": 100, "radiator": 0, "brake_duct": 0,
            "spring_front": s["springs"][0], "spring_rear": s["springs"][1],
            "ride_height_front": s["height"][0], "ride_height_rear": s["height"][1],
            **by_wheel("camber", s["camber"]), **by_wheel("toe", s["toe"]), **by_wheel("pressure", pressure)}


def ac_setup(car, start, preset):
    """The game has no rain tyres, so its pressures stay."""
    s = tuned(start, ANY_CAR, PRESETS[preset])
    return {**common(car["car"], s), **by_wheel("pressure", s["pressure"]), **by_wheel("camber", s["camber"]),
            **by_wheel("toe", 0), "brake_power": 100, "brake_bias": s["bias"], "diff_power": s["preload"],
            "wing_front": 0, "wing_rear": s["wing"]}


def main(sheets, out):
    cars, tracks = read_sheet(sheets / "cars.txt"), read_sheet(sheets / "tracks.txt")["tracks"]
    drivers = read_sheet(sheets / "acc_drivers.txt")
    tables = {
        "acc_cars": list(acc_cars(cars, drivers)),
        "acc_baselines": dict(acc_baselines(cars, tracks, drivers)),
        "ac_baselines": {
            name: [{"Key": preset, "Value": ac_setup(car, start_of(cars["ac_start"], car, cars["engines"]), preset)}
                   for preset in PRESETS]
            for name, car in cars["ac_cars"].items()},
        "lmu_baselines": {
            name: entries(tracks, "lmu", ("safe", "wet"),
                          lambda track, preset: lmu_setup(car, row_of(cars["lmu_start"], car), track, preset))
            for name, car in cars["lmu_cars"].items()},
        "raceroom_baselines": {
            name: entries(tracks, None, PRESETS, lambda track, preset: raceroom_setup(start, track, preset))
            for name, start in cars["raceroom_start"].items()},
    }
    out.mkdir(parents=True, exist_ok=True)
    for name, table in tables.items():
        (out / f"{name}.json").write_text(json.dumps(table, separators=(",", ":")))


if __name__ == "__main__":
    main(*map(Path, sys.argv[1:]))
