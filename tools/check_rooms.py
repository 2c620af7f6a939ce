#!/usr/bin/env python3
"""Fails when a room includes one that its row in src/rooms.txt does not name, or the operating system without being allowed to."""
import pathlib
import re
import sys

SYSTEM = re.compile(
    r"^(unistd|fcntl|dlfcn|pthread|poll|spawn|pwd|dirent|termios|syslog|signal|windows|ifaddrs)\.h$"
    r"|^(sys|linux|net|netinet|arpa|gtk|gdk|glib|gio|webkit2|X11|xcb|libsecret|dbus|SDL2)/")
MAY_CALL_THE_SYSTEM = ("platform", "shell")
ALSO = ("base/linux", "base/windows")  # the place of a throw: platform stands above base


def faults(source):
    rooms = {}
    for room, named in re.findall(r"^([a-z_]+):([^|\n]*)", (source / "rooms.txt").read_text(), re.MULTILINE):
        uses = set(rooms) if named.split() == ["all"] else set(named.split())
        for other in sorted(uses - set(rooms)):
            yield f"src/rooms.txt: {room} names {other}, which does not stand above it"
        rooms[room] = uses | {room}
    for path in sorted(source.rglob("*")):
        if path.suffix not in (".h", ".cpp") or path.parent == source:
            continue
        room = path.relative_to(source).parts[0]
        if room not in rooms:
            yield f"{path}: the folder {room} is not in src/rooms.txt"
            continue
        for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
            include = re.match(r'\s*#\s*include\s*(["<])([^">]+)', line)
            if not include:
                continue
            other = include[2].split("/")[0]
            if include[1] == '"' and other in rooms and other not in rooms[room]:
                yield f"{path}:{number}: the row of {room} in src/rooms.txt does not name {other}"
            may_call = room in MAY_CALL_THE_SYSTEM or path.relative_to(source).parent.as_posix() in ALSO
            if include[1] == "<" and SYSTEM.match(include[2]) and not may_call:
                yield f"{path}:{number}: only {' and '.join(MAY_CALL_THE_SYSTEM)} may include <{include[2]}>"


if __name__ == "__main__":
    found = list(faults(pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else "src")))
    print("\n".join(found), end="\n" if found else "")
    sys.exit(bool(found))
