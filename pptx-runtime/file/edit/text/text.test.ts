import { describe, expect, it } from "vitest";
import { editSlide, groupXml, shapeXml, tableXml } from "../../../testing/index.ts";
import type { ParagraphModel } from "../../model/index.ts";
import {
  applyFontPatch,
  applyParagraphFormat,
  type ParagraphFormatPatch,
  type ReplaceOptions,
  replaceAllInDeck,
  setElementFont,
  setElementParagraphFormat,
  setGroupChildFont,
  setGroupChildParagraphFormat,
} from "../index.ts";

const everywhere = (text: string) =>
  shapeXml({ text }) + tableXml([[text]], { id: 3 }) + groupXml([shapeXml({ id: 5, text })], { id: 4 });
const occurrences = (xml: string, text: string) => xml.split(text).length - 1;

describe("fonts", () => {
  it("reach shapes, cells and groups' children", async () => {
    const patch = { fontSizePt: 20, bold: true, color: "#FF0000", fontFamily: "Arial" };
    const { xml, result } = await editSlide(everywhere("a"), ({ slide, id }) => [
      ...[0, 1, 2].map((index) => setElementFont(slide, id(index), patch)),
      setGroupChildFont(slide, id(2), id(2, 0), patch),
    ]);
    expect(result).toEqual([true, true, false, true]);
    for (const written of ['sz="2000"', 'b="1"', 'val="FF0000"', '<a:latin typeface="Arial"/>'])
      expect(occurrences(xml, written)).toBe(3);
    expect(xml).not.toContain('i="0"');
  });

  it("write bold or italic only if the change includes it, since the shape may define it", async () => {
    const bold = '<a:lstStyle><a:lvl1pPr><a:defRPr b="1"/></a:lvl1pPr></a:lstStyle>';
    const inBold = shapeXml({ text: "a" }).replace("<a:lstStyle/>", bold);
    const written = async (...patches: object[]) => {
      const { xml } = await editSlide(inBold, ({ slide, id, opened }) => {
        replaceAllInDeck(opened.deck, "a", "b");
        for (const patch of patches) setElementFont(slide, id(), patch);
      });
      return xml.match(/<a:r><a:rPr.*?>/)?.[0].match(/ [bi]="."/g) ?? [];
    };
    expect(await written({ color: "#FF0000" })).toEqual([]);
    expect(await written({ bold: false })).toEqual([' b="0"']);
  });

  it("can switch off a format that a cell has as its only one", async () => {
    const table = tableXml([["a"]]).replace('<a:r><a:rPr lang="en-US"/>', '<a:pPr lvl="1"/><a:r><a:rPr b="1"/>');
    const { slide, xml } = await editSlide(table, ({ slide, id }) => {
      setElementFont(slide, id(), { bold: false });
      setElementParagraphFormat(slide, id(), { indentDelta: -1 });
    });
    expect(slide.elements[0]).toHaveProperty("rows.0.0.text.paragraphs.0.runs.0.bold", false);
    expect(xml).not.toContain("lvl=");
  });

  it.each([
    [[{ eaFont: "SimSun" }], { eaFont: "SimSun", eaFontExplicit: true, fontFamilyExplicit: false }],
    [[{ eaFont: "SimSun" }, { fontFamily: "Arial" }], { fontFamily: "Arial", fontFamilyExplicit: true }],
    [
      [{ fontFamily: "Arial" }, { eaFont: null }],
      { fontFamily: "Arial", fontFamilyExplicit: true, eaFontExplicit: true },
    ],
  ])("%j on an empty paragraph", (patches, run) => {
    const paragraphs = [{ runs: [] }];
    for (const patch of patches) applyFontPatch(paragraphs, patch);
    expect(paragraphs).toEqual([{ runs: [{ text: "", ...run }] }]);
  });

  it("replace a gradient or pattern by a colour", () => {
    const texture = { type: "pattern", preset: "dkVert", fg: "#000000", bg: "#FFFFFF" } as const;
    const runs = [{ text: "a", gradient: { stops: [] }, texture, colorFollowsTheme: true }];
    applyFontPatch([{ runs }], { color: "#FF0000" });
    expect(runs).toEqual([{ text: "a", color: "#FF0000" }]);
  });
});

describe("paragraph formats", () => {
  const dot = { type: "char", char: "•" } as const;

  it.each<[Partial<ParagraphModel>, ParagraphFormatPatch, Partial<ParagraphModel>, string]>([
    [{ level: 2 }, { bullet: "char" }, { level: 2, bullet: dot, marL: 685800, indent: -228600 }, "bullet,indents"],
    [
      { indent: -5, bullet: { ...dot, font: "F" } },
      { bullet: "number" },
      { indent: -5, bullet: { type: "number", numType: "arabicPeriod", font: "F" } },
      "bullet",
    ],
    [
      { indent: -5, bullet: { type: "char", char: "l", inherited: { font: "Wingdings" } } },
      { bullet: "char" },
      { indent: -5, bullet: { ...dot, font: "", inherited: { font: "Wingdings" } } },
      "bullet",
    ],
    [
      { marL: 228600, indent: -228600, bullet: dot, runs: [{ text: "In 28 pt", fontSize: 28 }] },
      { bullet: "number" },
      {
        ...{ marL: 533400, indent: -533400, bullet: { type: "number", numType: "arabicPeriod" } },
        runs: [{ text: "In 28 pt", fontSize: 28 }],
      },
      "bullet,indents",
    ],
    [{ marL: 9 }, { bullet: "none" }, { bullet: { type: "none" }, marL: 0, indent: 0 }, "bullet,indents"],
    [
      { bullet: dot },
      { bulletHangEmu: 7, bulletSizePct: 80 },
      { bullet: { ...dot, sizePct: 80 }, marL: 7, indent: -7 },
      "bullet,indents",
    ],
    [{}, { bulletColor: "#FF0000", bulletHangEmu: 7, indentDelta: -1 }, {}, ""],
    [
      { lineExact: 9, spaceAfterPct: 5 },
      { lineSpacingPct: 150, spaceAfterPt: 0 },
      { lineHeight: 150, spaceAfter: 0 },
      "lnSpc,spcAft",
    ],
    [
      { indent: -9, pPrExplicit: { marL: true } },
      { indentDelta: 1 },
      { level: 1, marL: 18, indent: -9, pPrExplicit: { marL: true } },
      "indents,level",
    ],
  ])("%j with %j", (before, patch, after, flags) => {
    const paragraph = { runs: [], ...before };
    expect(
      Object.keys(applyParagraphFormat([paragraph], patch))
        .sort()
        .join(),
    ).toBe(flags);
    expect(paragraph).toEqual({ runs: [], ...after });
  });

  it("reach the chosen paragraphs, and all of a table's", async () => {
    const { xml, result } = await editSlide(everywhere("a\nb\nc"), ({ slide, id }) => [
      setElementParagraphFormat(slide, id(), { align: "right" }, [5]),
      setElementParagraphFormat(slide, id(), { bulletColor: "#FF0000" }),
      setGroupChildParagraphFormat(slide, id(2), id(2, 0), { bulletColor: "#FF0000" }),
      setElementParagraphFormat(slide, id(), { align: "right" }, [0]),
      setElementParagraphFormat(slide, id(), { align: "right" }, [2]),
      setElementParagraphFormat(slide, id(1), { align: "center" }, [0]),
      setGroupChildParagraphFormat(slide, id(2), id(2, 0), { align: "justify" }, [1]),
    ]);
    expect(result).toEqual([false, false, false, true, true, true, true]);
    expect(["r", "ctr", "just"].map((value) => occurrences(xml, `algn="${value}"`))).toEqual([2, 3, 1]);
  });
});

describe("replaceAllInDeck", () => {
  const apart =
    '<a:p><a:r><a:t>a.</a:t></a:r><a:r><a:t>b</a:t></a:r><a:fld id="1" type="slidenum"><a:t>a.b</a:t></a:fld></a:p>';
  const deck = { slides: [everywhere("a.b A.B axb"), shapeXml({ paragraphs: apart }), shapeXml({ text: "a.b" })] };

  it.each<[string, ReplaceOptions, number, number[], number]>([
    ["a.b", {}, 7, [0, 2], 6],
    ["a.b", { matchCase: true }, 4, [0, 2], 3],
    ["a.b", { firstOnly: true }, 1, [0], 1],
    ["a.b", { slideIndex: 2 }, 1, [2], 0],
    ["a.b", { elementId: "none" }, 0, [], 0],
    ["", {}, 0, [], 0],
  ])("%j with %j", async (find, options, count, changedSlides, onFirstSlide) => {
    const { result, xml } = await editSlide(deck, ({ opened }) => replaceAllInDeck(opened.deck, find, "$&", options));
    expect(result).toEqual({ count, changedSlides });
    expect(occurrences(xml, "$&amp;")).toBe(onFirstSlide);
  });
});
