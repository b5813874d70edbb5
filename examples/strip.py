"""Joins the centres of the demo's images into the strip that README.md shows:

    python3 examples/strip.py examples/pictures.png demo-output/{rings,sky,blended,gradient,thresholds,floor,restored}.bmp

Colours are rounded down to multiples of 4, which is invisible and halves the size of the file.
"""
import struct
import sys
import zlib

SIDE, GAP = 144, 8


def centre_rows(path):
    """Yields the rows of the centre of a 24-bit BMP file, from the top, as RGBA."""
    with open(path, "rb") as file:
        data = file.read()
    start, = struct.unpack_from("<i", data, 10)
    width, height = struct.unpack_from("<ii", data, 18)
    step = (3 * width + 3) // 4 * 4
    left, top = (width - SIDE) // 2, (height - SIDE) // 2
    for y in range(top, top + SIDE):
        first = start + (height - 1 - y) * step + 3 * left
        row = bytes(value & ~3 for value in data[first:first + 3 * SIDE])
        yield b"".join(bytes((row[i + 2], row[i + 1], row[i], 255)) for i in range(0, 3 * SIDE, 3))


def chunk(name, data):
    return struct.pack(">I", len(data)) + name + data + struct.pack(">I", zlib.crc32(name + data))


strip, *images = sys.argv[1:]
width = len(images) * (SIDE + GAP) - GAP
rows = [bytes(4 * GAP).join(row) for row in zip(*map(centre_rows, images))]
with open(strip, "wb") as file:
    file.write(b"\x89PNG\r\n\x1a\n")
    file.write(chunk(b"IHDR", struct.pack(">IIBBBBB", width, SIDE, 8, 6, 0, 0, 0)))
    file.write(chunk(b"IDAT", zlib.compress(b"".join(b"\0" + row for row in rows), 9)))
    file.write(chunk(b"IEND", b""))
