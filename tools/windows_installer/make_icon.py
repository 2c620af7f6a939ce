"""make_icon.py FOLDER FILE   puts the icon-SIZE.png of a folder into one file, as Windows wants an icon"""
import pathlib
import re
import struct
import sys

pictures = {int(re.search(r"\d+", file.name)[0]): file.read_bytes() for file in pathlib.Path(sys.argv[1]).glob("icon-*.png")}
sizes = sorted(size for size in pictures if size <= 256)
at = 6 + 16 * len(sizes)
header = struct.pack("<HHH", 0, 1, len(sizes))
for size in sizes:
    header += struct.pack("<BBBBHHII", size % 256, size % 256, 0, 0, 1, 32, len(pictures[size]), at)
    at += len(pictures[size])
pathlib.Path(sys.argv[2]).write_bytes(header + b"".join(pictures[size] for size in sizes))
