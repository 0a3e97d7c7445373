#!/usr/bin/env python3
"""Writes the MIDI file of a score: make_midi.py demo.score demo.mid"""
import re
import sys

TICKS = 480
TEMPO = 88
STEPS = {"C": 0, "D": 2, "E": 4, "F": 5, "G": 7, "A": 9, "B": 11}


def note_number(name):
    letter, accidental, octave = re.fullmatch(r"([A-G])([#b]?)(\d)", name).groups()
    return 12 * (int(octave) + 1) + STEPS[letter] + {"#": 1, "b": -1, "": 0}[accidental]


def events_of(lines):
    """Yields (tick, order, message); note-offs come before the note-ons of the same tick."""
    for line in lines:
        if not line.strip() or line.startswith("#"):
            continue
        bar, *items = line.split()
        start = (int(bar) - 1) * 4 * TICKS
        for item in items:
            if item.startswith("ped@"):
                at = start + round((float(item[4:]) - 1) * TICKS)
                yield at, 0, bytes([0xB0, 64, 0])
                yield at + TICKS // 12, 3, bytes([0xB0, 64, 127])
                continue
            beat, notes, length, velocity = re.fullmatch(r"([\d.]+):(.+)/([\d.]+)@(\d+)", item).groups()
            on = start + round((float(beat) - 1) * TICKS)
            off = on + max(1, round(float(length) * TICKS) - 6)
            for name in notes.split("+"):
                yield on, 2, bytes([0x90, note_number(name), int(velocity)])
                yield off, 1, bytes([0x80, note_number(name), 64])


def length_bytes(value):
    out = [value & 0x7F]
    while value := value >> 7:
        out.insert(0, 0x80 | (value & 0x7F))
    return bytes(out)


def main(score, target):
    with open(score, encoding="utf-8") as file:
        events = sorted(events_of(file), key=lambda e: (e[0], e[1]))
    track = bytearray(b"\x00\xff\x51\x03" + round(60_000_000 / TEMPO).to_bytes(3, "big"))
    now = 0
    for tick, _, message in events:
        track += length_bytes(tick - now) + message
        now = tick
    track += length_bytes(TICKS * 2) + bytes([0xB0, 64, 0]) + b"\x00\xff\x2f\x00"
    with open(target, "wb") as file:
        file.write(b"MThd" + (6).to_bytes(4, "big") + (0).to_bytes(2, "big") + (1).to_bytes(2, "big") + TICKS.to_bytes(2, "big"))
        file.write(b"MTrk" + len(track).to_bytes(4, "big") + track)


main(sys.argv[1], sys.argv[2])
