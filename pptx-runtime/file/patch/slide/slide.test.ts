import { describe, expect, it } from "vitest";
import {
  patchSlideAdvanceTimeXml,
  patchSlideBackgroundXml,
  patchSlideHiddenXml,
  patchSlideShowMasterSpXml,
  patchSlideTransitionXml,
  readSlideAdvanceTimeXml,
  readSlideHiddenXml,
  readSlideTransitionXml,
  removeSlideBackgroundXml,
  type TransitionKind,
} from "../index.ts";

const prefix = (background = "", attributes = "") =>
  `<p:sld x="a>b"${attributes}><p:cSld name="n">${background}<p:spTree>`;
const suffix = (transition = "") =>
  `</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>${transition}<p:timing/></p:sld>`;

describe("background", () => {
  const background = (fill: string) => `<p:bg><p:bgPr>${fill}<a:effectLst/></p:bgPr></p:bg>`;

  it.each(["", '<p:bg><p:bgRef idx="1001"/></p:bg>', '<p:bg bwMode="white"><p:bgPr/></p:bg>', "<p:bg/>"])(
    "replaces and removes %j",
    (old) => {
      expect(patchSlideBackgroundXml(prefix(old), "#010203")).toBe(
        prefix(background('<a:solidFill><a:srgbClr val="010203"/></a:solidFill>')),
      );
      expect(removeSlideBackgroundXml(prefix(old))).toBe(prefix());
    },
  );

  it.each([
    [false, "<a:stretch><a:fillRect/></a:stretch>"],
    [true, '<a:tile tx="0" ty="0" sx="100000" sy="100000" flip="none" algn="tl"/>'],
  ])("writes an image, tiled: %s", (tile, mode) => {
    expect(patchSlideBackgroundXml(prefix(), { imageRid: "$&", tile })).toBe(
      prefix(background(`<a:blipFill><a:blip r:embed="$&amp;"/>${mode}</a:blipFill>`)),
    );
  });
});

describe("visibility", () => {
  it("writes each attribute once, at the end, and only to hide something", () => {
    const hidden = patchSlideHiddenXml(prefix("", ' show="1" showMasterSp="1"'), true);
    expect(hidden).toBe(prefix("", ' showMasterSp="1" show="0"'));
    const both = patchSlideShowMasterSpXml(patchSlideShowMasterSpXml(hidden, true), true);
    expect(both).toBe(prefix("", ' show="0" showMasterSp="0"'));
    expect(patchSlideHiddenXml(patchSlideShowMasterSpXml(both, false), false)).toBe(prefix());
    expect(patchSlideHiddenXml("<p:sldLayout>", true)).toBe("<p:sldLayout>");
  });

  it("reads both spellings of false as hidden", () => {
    const attributes = [' show="0"', ' show="false"', ' show="1"', ' showMasterSp="0"'];
    expect(attributes.map((text) => readSlideHiddenXml(prefix("", text)))).toEqual([true, true, false, false]);
  });
});

describe("transition", () => {
  const timed = suffix('<p:transition spd="fast" advTm="5000"><p:wheel/></p:transition>');
  const kinds: TransitionKind[] = [
    "none",
    "morph",
    "fade",
    "push",
    "wipe",
    "split",
    "circle",
    "cover",
    "pull",
    "dissolve",
    "zoom",
    "random",
  ];

  it.each(kinds)("%s reads back and keeps the advance time", (kind) => {
    const patched = patchSlideTransitionXml(timed, kind);
    expect([readSlideTransitionXml(patched), readSlideAdvanceTimeXml(patched)]).toEqual([kind, 5000]);
    expect(patchSlideTransitionXml(patched, kind)).toBe(patched);
    expect(patchSlideTransitionXml(patched, "none")).toBe(suffix('<p:transition advTm="5000"/>'));
  });

  it("goes before the timing, with or without a colour map override", () => {
    const fade = "<p:transition><p:fade/></p:transition>";
    expect(patchSlideTransitionXml(suffix(), "fade")).toBe(suffix(fade));
    expect(patchSlideTransitionXml("</p:cSld><p:timing/>", "fade")).toBe(`</p:cSld>${fade}<p:timing/>`);
  });

  it("leaves other alternate content, and ignores a kind that doesn't exist", () => {
    const other = suffix("<mc:AlternateContent><mc:Choice><p:timing/></mc:Choice></mc:AlternateContent>");
    expect(patchSlideTransitionXml(other, "none")).toBe(other);
    expect(patchSlideTransitionXml(timed, "constructor" as TransitionKind)).toBe(timed);
    expect([readSlideTransitionXml(timed), readSlideAdvanceTimeXml(suffix())]).toEqual(["none", null]);
  });

  it("times both branches of a morph, in whole milliseconds", () => {
    const morph = patchSlideTransitionXml(suffix(), "morph");
    const patched = patchSlideAdvanceTimeXml(morph, 1499.5);
    expect(patched.match(/ advTm="1500">/g)).toHaveLength(2);
    expect(patchSlideAdvanceTimeXml(patched, null)).toBe(morph);
    expect(patchSlideAdvanceTimeXml(suffix(), -3)).toBe(suffix('<p:transition advTm="0"/>'));
    expect(patchSlideAdvanceTimeXml(suffix('<p:transition advTm="1"/>'), null)).toBe(suffix("<p:transition/>"));
  });
});
