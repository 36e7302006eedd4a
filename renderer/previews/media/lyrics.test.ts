import { expect, test } from "vitest";
import { readId3Lyrics } from "./id3.ts";
import { currentLineIndex, parseLrc, parseLyrics } from "./lyrics.ts";

test("a line of LRC is repeated for each of its times", () => {
  const lyrics = parseLrc("[ti:题]\r\n[01:02.25][00:12.5] 副歌 [00:01]\n[00:30]\n无时\n[00:20.05]主歌");
  expect(lyrics?.lines.map(({ time, text }) => `${time} ${text}`)).toEqual([
    "12.5 副歌 [00:01]",
    "20.05 主歌",
    "62.25 副歌 [00:01]",
  ]);
  expect([12, 12.5, 99].map((time) => currentLineIndex(lyrics, time))).toEqual([-1, 0, 2]);
  expect(currentLineIndex(parseLyrics("甲\n乙"), 5)).toBe(-1);
});

const integer = (value: number, bits = 8) => [3, 2, 1, 0].map((place) => (value >> (place * bits)) % 2 ** bits);
const utf8 = (text: string) => [...Buffer.from(text), 0];
const utf16 = (text: string) => [...Buffer.from(`\uFEFF${text}`, "utf16le"), 0, 0];

type Frame = readonly [id: string, body: number[], flags?: number];

function tag(version: number, ...frames: Frame[]): Uint8Array {
  const bytes = frames.flatMap(([id, body, flags = 0]) => [
    ...Buffer.from(id),
    ...integer(body.length, version === 4 ? 7 : 8),
    0,
    flags,
    ...body,
  ]);
  return Uint8Array.from([...Buffer.from("ID3"), version, 0, 0, ...integer(bytes.length, 7), ...bytes]);
}

const LANGUAGE = [...Buffer.from("chi")];
const LONG: Frame = ["TIT2", [3, ...utf8("题".repeat(100))]];
const PLAIN: Frame = ["USLT", [1, ...LANGUAGE, ...utf16("注"), ...utf16("A一\n二")]];
const timed = (format: number, stamp = integer(1500)) => [
  3,
  ...LANGUAGE,
  format,
  1,
  ...utf8("注"),
  ...utf8("唱"),
  ...stamp,
];

test.each([
  ["timed before plain", tag(4, LONG, PLAIN, ["SYLT", timed(2)]), ["1.5 唱"]],
  ["times in frames", tag(3, LONG, ["SYLT", timed(1)], PLAIN), ["0 A一", "0 二"]],
  ["unsynchronised", tag(4, ["SYLT", [0, 0, 0, 0, ...timed(2, [0, 0, 0xff, 0, 0xe0])], 0x03]), ["65.504 唱"]],
  ["compressed", tag(3, ["SYLT", timed(2), 0x80]), undefined],
  ["cut short", tag(4, PLAIN, ["SYLT", timed(2)]).slice(0, -2), ["0 A一", "0 二"]],
  ["no tag", Uint8Array.of(0xff, 0xfb, 0x90, 4), undefined],
])("lyrics in a tag: %s", (_, bytes, lines) => {
  expect(readId3Lyrics(bytes)?.lines.map(({ time, text }) => `${time} ${text}`)).toEqual(lines);
});
