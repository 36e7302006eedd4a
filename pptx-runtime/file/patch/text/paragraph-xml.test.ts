import { describe, expect, it } from "vitest";
import type { ParagraphModel, RunModel } from "../../model/index.ts";
import { generateParagraphXml, generateRunXml } from "../index.ts";

describe("generateParagraphXml", () => {
  const paragraph: ParagraphModel = {
    runs: [],
    marL: 1.5,
    indent: -2,
    align: "right",
    level: 1,
    lineExact: 12,
    lineHeight: 120,
    spaceAfterPct: 20,
    bullet: { type: "char" },
  };

  it("writes all formats of a new paragraph, but only the explicit ones of a paragraph from a file", () => {
    expect(generateParagraphXml({ ...paragraph, rtl: true })).toBe(
      '<a:p><a:pPr marL="2" indent="-2" algn="r" rtl="1" lvl="1"><a:lnSpc><a:spcPts val="1200"/></a:lnSpc><a:spcAft><a:spcPct val="20000"/></a:spcAft><a:buChar char="•"/></a:pPr></a:p>',
    );
    expect(generateParagraphXml({ ...paragraph, pPrExplicit: { align: true } })).toBe(
      '<a:p><a:pPr algn="r" lvl="1"/></a:p>',
    );
    expect(generateParagraphXml({ runs: [{ text: "" }] })).toBe("<a:p><a:r><a:rPr/><a:t></a:t></a:r></a:p>");
  });
});

describe("generateRunXml", () => {
  const color = "#11223380";
  const opaque = '<a:srgbClr val="112233"/>';
  const sheer = '<a:srgbClr val="112233"><a:alpha val="50196"/></a:srgbClr>';
  const shadow = { color, blurRad: 0, dist: 5, dirDeg: -270, sx: 1, sy: 0.5, kxDeg: 1, algn: "b" };

  it.each<[Partial<RunModel>, string]>([
    [
      { color, colorInherited: true, gradient: { stops: [{ pos: 0.5, color }], angle: 1 } },
      `<a:gradFill><a:gsLst>${`<a:gs pos="50000">${sheer}</a:gs>`.repeat(2)}</a:gsLst><a:lin ang="1" scaled="1"/></a:gradFill>`,
    ],
    [
      { highlight: color, color, outline: { color, widthEmu: 9 }, reflection: true },
      `<a:ln w="9"><a:solidFill>${opaque}</a:solidFill></a:ln><a:solidFill>${opaque}</a:solidFill><a:effectLst><a:reflection/></a:effectLst><a:highlight>${opaque}</a:highlight>`,
    ],
    [
      { shadow, glow: { color, radius: -1 } },
      `<a:effectLst><a:glow rad="0">${sheer}</a:glow><a:outerShdw dist="5" dir="5400000" sy="50000" kx="60000" algn="b" rotWithShape="0">${sheer}</a:outerShdw></a:effectLst>`,
    ],
    [
      { shadow: { ...shadow, inner: true } },
      `<a:effectLst><a:innerShdw dist="5" dir="5400000">${sheer}</a:innerShdw></a:effectLst>`,
    ],
    [{ fontFamily: "Calibri", latinFont: "+mn-lt", color, colorInherited: true }, '<a:latin typeface="+mn-lt"/>'],
    [
      { fontFamily: "A", eaFontExplicit: true, eaFont: "宋体" },
      '<a:latin typeface="A"/><a:ea typeface="宋体"/><a:cs typeface="A"/>',
    ],
    [{ fontFamily: "宋体", eaFontExplicit: true }, '<a:latin typeface="宋体"/><a:cs typeface="宋体"/>'],
    [
      { fontFamily: "A", fontFamilyExplicit: false, eaFontExplicit: true, eaFont: "宋体", csFont: "C" },
      '<a:ea typeface="宋体"/><a:cs typeface="C"/>',
    ],
  ])("writes the properties of %j", (run, children) => {
    expect(generateRunXml({ text: "x", ...run })).toBe(`<a:r><a:rPr>${children}</a:rPr><a:t>x</a:t></a:r>`);
  });

  it("turns line feeds into breaks", () => {
    const run = (text: string) => `<a:r><a:rPr b="1" spc="150"/><a:t>${text}</a:t></a:r>`;
    expect(generateRunXml({ text: "a\n\nb\n", bold: true, italic: false, letterSpacing: 1.5 })).toBe(
      `${run("a")}<a:br/><a:br/>${run("b")}<a:br/>`,
    );
  });

  it("every field gets a new id and keeps its line feeds", () => {
    const field = { text: "\n", field: "slidenum" };
    expect(generateRunXml(field)).toMatch(
      /^<a:fld id="\{[0-9A-F-]{36}\}" type="slidenum"><a:rPr\/><a:t>\n<\/a:t><\/a:fld>$/,
    );
    expect(generateRunXml(field)).not.toBe(generateRunXml(field));
  });
});
