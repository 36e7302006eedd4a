import { expect, it } from "vitest";
import { audioSampleFormats, unplayableAudioCodec } from "../index.ts";

const uint32 = (...values: number[]) => Buffer.from(values.map((n) => n.toString(16).padStart(8, "0")).join(""), "hex");
const join = (...parts: (Buffer | string)[]) => Buffer.concat(parts.map((part) => Buffer.from(part)));
const box = (type: string, ...children: (Buffer | string)[]) =>
  join(uint32(8 + join(...children).length), type, ...children);

function track(handler: string, ...formats: string[]): Buffer {
  const samples = box("stsd", uint32(0, formats.length), ...formats.map((format) => box(format)));
  return box("trak", box("mdia", box("minf", box("stbl", samples)), box("hdlr", uint32(0, 0), handler)));
}

const sound = track("soun", "mp4a");

it.each([
  ["sound tracks only", box("moov", track("vide", "avc1"), track("soun", "mp4a", "AC-3")), ["mp4a", "AC-3"], "ac-3"],
  ["a box that runs to the end", join(uint32(0), "moov", sound), ["mp4a"], undefined],
  ["a 64-bit size", join(uint32(1), "moov", uint32(0, 16 + sound.length), sound), ["mp4a"], undefined],
  [
    "past a huge box",
    join(box("moov", sound, uint32(1), "mdat", uint32(1, 16), sound), sound),
    ["mp4a", "mp4a"],
    undefined,
  ],
  ["a file cut short", box("moov", sound).subarray(0, -1), [], undefined],
  ["boxes nested without end", join(...Array(20_000).fill("\0\0\0\0moov"), track("soun", "alac")), ["alac"], "alac"],
])("reads %s", (_, bytes, formats, unplayable) => {
  expect([audioSampleFormats(bytes), unplayableAudioCodec(bytes)]).toEqual([formats, unplayable]);
});
