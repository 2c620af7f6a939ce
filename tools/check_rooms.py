#!/usr/bin/env python3
"""Fails when a room includes what stands below it in src/rooms.txt, or the operating system without being allowed to."""
import pathlib
import re
import sys

SYSTEM = re.compile(
    r"^(unistd|fcntl|dlfcn|pthread|poll|spawn|pwd|dirent|termios|syslog|signal|windows|ifaddrs)\.h$"
    r"|^(sys|linux|net|netinet|arpa|gtk|gdk|glib|gio|webkit2|X11|libsecret|dbus|SDL2)/")
MAY_CALL_THE_SYSTEM = ("platform", "shell")


def faults(source):
    rooms = [line.split()[0] for line in (source / "rooms.txt").read_text().splitlines() if re.match("[a-z]", line)]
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
            if include[1] == '"' and other in rooms and rooms.index(other) > rooms.index(room):
                yield f"{path}:{number}: {room} stands above {other} and may not include it"
            if include[1] == "<" and SYSTEM.match(include[2]) and room not in MAY_CALL_THE_SYSTEM:
                yield f"{path}:{number}: only {' and '.join(MAY_CALL_THE_SYSTEM)} may include <{include[2]}>"


if __name__ == "__main__":
    found = list(faults(pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else "src")))
    print("\n".join(found), end="\n" if found else "")
    sys.exit(bool(found))
