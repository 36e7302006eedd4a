import { describe, expect, it } from "vitest";
import { element, rgb, scheme, solidFill, THEME } from "../../../../ooxml/drawing/testing/sample-theme.ts";
import { DEFAULT_BODY_INSETS, parseDefaultTextStyle, parseTextBody } from "../index.ts";

const ctx = {
  theme: THEME,
  hlinkRels: new Map([["rId1", "slide:2"]]),
  mediaRels: new Map([["rId2", "letters.png"]]),
};
const style = (levels: string) =>
  parseDefaultTextStyle(`<p:presentation><p:defaultTextStyle>${levels}</p:defaultTextStyle></p:presentation>`, THEME);
const body = (content: string, ...layers: string[]) =>
  parseTextBody(element(`<p:txBody>${content}</p:txBody>`), ctx, layers.map(style));
const paragraph = (content: string, ...layers: string[]) => body(`<a:p>${content}</a:p>`, ...layers).paragraphs[0];
const run = (rPr: string, text = "x", ...layers: string[]) =>
  paragraph(`<a:r>${rPr}<a:t>${text}</a:t></a:r>`, ...layers)?.runs[0];

describe("text bodies", () => {
  const plain = { paragraphs: [], insets: DEFAULT_BODY_INSETS, autofit: "none", wrap: true };

  it.each([
    ["", {}],
    ['<a:bodyPr anchor="just" vert="horz" numCol="1"><a:sp3d extrusionH="0"/></a:bodyPr>', {}],
    [
      '<a:bodyPr><a:spAutoFit/><a:normAutofit fontScale="62500" lnSpcReduction="0"/></a:bodyPr>',
      { autofit: "shrink", fontScale: 0.625 },
    ],
    [
      '<a:bodyPr anchor="ctr" wrap="none" vert="eaVert" numCol="2" tIns="0"/>',
      { anchor: "middle", wrap: false, vert: "eaVert", numCol: 2, spcCol: 0, insets: { ...plain.insets, t: 0 } },
    ],
    [
      '<a:bodyPr anchorCtr="1" upright="true" rot="-5400000"/>',
      { isCentered: true, isUpright: true, rotationDeg: -90 },
    ],
    ['<a:bodyPr anchorCtr="0" upright="0" rot="0"/>', {}],
    [
      '<a:bodyPr><a:scene3d><a:camera><a:rot lat="60000"/></a:camera></a:scene3d><a:sp3d extrusionH="9"/></a:bodyPr>',
      { extrusion3d: { color: "#808080", depthEmu: 9, latDeg: 1, lonDeg: 0 } },
    ],
  ])("reads %s", (bodyPr, expected) => {
    expect(body(bodyPr)).toStrictEqual({ ...plain, ...expected });
  });
});

describe("paragraphs", () => {
  const look = { color: "#0000FF", sizePct: 60, font: "Wingdings" };
  const upper = `<a:lvl1pPr marL="9"><a:buChar char="1"/></a:lvl1pPr>
    <a:lvl3pPr marL="0"><a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:buChar char="&#x2022;"/></a:lvl3pPr>`;
  const lower = `<a:lvl3pPr marL="7" indent="-3" algn="r"><a:lnSpc><a:spcPts val="600"/></a:lnSpc>
    <a:buClr>${rgb("FF0000")}</a:buClr><a:buChar char="-"/></a:lvl3pPr>`;

  it("formats are inherited by level, and a spacing in points isn't combined with one in percent", () => {
    expect(paragraph(`<a:pPr lvl="2"><a:buClr>${rgb("00FF00")}</a:buClr></a:pPr>`, upper, lower)).toStrictEqual({
      runs: [],
      level: 2,
      pPrExplicit: {},
      align: "right",
      lineHeight: 90,
      bullet: { type: "char", char: "•", color: "#00FF00", inherited: { color: "#FF0000" } },
      marL: 0,
      indent: -3,
    });
  });

  it("a level without any formats gets those of the first level", () => {
    expect(paragraph('<a:pPr lvl="1"/>', upper, lower)).toMatchObject({ marL: 9, bullet: { char: "1" } });
    expect(paragraph('<a:pPr lvl="2"/>', '<a:lvl1pPr marL="9"/>', lower)).toMatchObject({ marL: 7 });
  });

  it("runs without their own formats get those of the paragraph", () => {
    const pPr = `<a:pPr><a:defRPr sz="4000" b="1" u="sng">${solidFill(rgb("C80000"))}</a:defRPr></a:pPr>`;
    const large = '<a:lvl1pPr><a:defRPr sz="1800" i="1"/></a:lvl1pPr>';
    const runs = paragraph(
      `${pPr}<a:r><a:t>x</a:t></a:r><a:r><a:rPr sz="2000" u="none"/><a:t>y</a:t></a:r>`,
      large,
    )?.runs;
    expect(runs).toMatchObject([
      { fontSize: 40, fontSizeImplicit: true, bold: true, italic: true, underline: true, color: "#C80000" },
      { fontSize: 20, bold: true, underline: false },
    ]);
  });

  it.each([
    ['<a:buAutoNum type="arabicPeriod"/>', { type: "number", numType: "arabicPeriod", inherited: look }],
    ["<a:buNone/>", { type: "none", inherited: look }],
    [
      '<a:buSzPct val="150000"/>',
      { type: "char", char: "l", color: look.color, sizePct: 150, inherited: { font: "Wingdings" } },
    ],
    [
      '<a:buClrTx/><a:buSzTx/><a:buFontTx/><a:buChar char="-"/>',
      { type: "char", char: "-", color: "", font: "", sizePct: 100, inherited: look },
    ],
  ])("inherits the colour, size and font of a bullet each by itself: %s", (pPr, bullet) => {
    const layout = `<a:lvl1pPr><a:buClr>${rgb("0000FF")}</a:buClr><a:buSzPct val="60000"/><a:buChar char="l"/></a:lvl1pPr>`;
    const master = `<a:lvl1pPr><a:buFont typeface="Wingdings"/><a:buChar char="n"/></a:lvl1pPr>`;
    expect(paragraph(`<a:pPr>${pPr}</a:pPr>`, layout, master)?.bullet).toStrictEqual(bullet);
  });

  it("a paragraph can have default tab stops although its level has others", () => {
    const level = '<a:lvl1pPr defTabSz="457200"/>';
    expect(paragraph("<a:pPr/>", level)).toHaveProperty("tabSpacing", 457200);
    expect(paragraph('<a:pPr defTabSz="914400"/>', level)).not.toHaveProperty("tabSpacing");
  });

  it("punctuation only hangs if the paragraph or its level says so", () => {
    const hangs = (pPr: string, level: string) => paragraph(pPr, level)?.hangingPunct;
    expect(hangs("<a:pPr/>", '<a:lvl1pPr hangingPunct="1"/>')).toBe(true);
    expect(hangs('<a:pPr hangingPunct="0"/>', '<a:lvl1pPr hangingPunct="1"/>')).toBeUndefined();
    expect(hangs("<a:pPr/>", '<a:lvl1pPr algn="l"/>')).toBeUndefined();
  });

  it("the model shows which formats are the paragraph's own", () => {
    const pPr = `<a:pPr lvl="2" algn="middle" marL="x" indent="1"><a:lnSpc><a:spcPts val="1200"/></a:lnSpc>
      <a:buSzPct val="80000"/><a:buAutoNum type="arabicPeriod" startAt="1"/></a:pPr>`;
    expect(paragraph(pPr, upper, lower)).toStrictEqual({
      runs: [],
      level: 2,
      pPrExplicit: { align: true, lnSpc: true, bullet: true, indent: true },
      lineExact: 12,
      bullet: { type: "number", numType: "arabicPeriod", sizePct: 80, inherited: { color: "#FF0000" } },
      marL: 0,
      indent: 1,
    });
  });

  it("keeps runs, breaks and fields in document order", () => {
    const runs = paragraph(`<a:r><a:t> a </a:t></a:r><a:br><a:rPr b="1"/></a:br>
      <a:fld type="slidenum"><a:t>3</a:t></a:fld><a:r><a:t>&amp;#8226;</a:t></a:r><a:endParaRPr sz="100"/>`)?.runs;
    expect(runs).toMatchObject([
      { text: " a " },
      { text: "\n", bold: true },
      { text: "3", field: "slidenum" },
      { text: "&#8226;" },
    ]);
  });

  it("the formats of the paragraph's end are used if no run has text", () => {
    const runs = paragraph('<a:r><a:t/></a:r><a:r/><a:endParaRPr sz="2400"/>')?.runs;
    expect(runs).toMatchObject([{ text: "", fontSize: 24 }]);
  });

  it("an empty paragraph has a font size", () => {
    const large = '<a:lvl1pPr><a:defRPr sz="4400"/></a:lvl1pPr>';
    expect(paragraph("", large)).toMatchObject({ runs: [], emptyRun: { fontSize: 44 } });
    expect(paragraph("<a:r><a:t>x</a:t></a:r>", large)).not.toHaveProperty("emptyRun");
  });
});

describe("runs", () => {
  const fonts = '<a:latin typeface="L"/><a:ea typeface="E" charset="-122"/><a:sym typeface="S"/>';

  it.each([
    [`<a:rPr>${fonts}</a:rPr>`, " \uF0A7 ", "S", undefined],
    [`<a:rPr>${fonts}</a:rPr>`, "\uF0A7a", "L", undefined],
    [`<a:rPr>${fonts}</a:rPr>`, "مرحبا", "L", undefined],
    [`<a:rPr>${fonts}</a:rPr>`, "中文", "E", "sc"],
    [`<a:rPr lang="zh-CN" altLang="ja-JP">${fonts}</a:rPr>`, "中文", "E", "ja"],
    ['<a:rPr lang="zh-TW"><a:latin typeface="+mj-lt"/></a:rPr>', "中文", "Major", "tc"],
    ['<a:rPr lang="ja-JP"/>', "中文", "Minor", "ja"],
  ])("picks the font of %s for %s", (rPr, text, family, hint) => {
    const read = run(rPr, text);
    expect([read?.fontFamily, read?.fontScriptHint]).toEqual([family, hint]);
  });

  const level = '<a:lvl1pPr><a:defRPr><a:latin typeface="L"/><a:ea typeface="E"/></a:defRPr></a:lvl1pPr>';
  const themed = '<a:lvl1pPr><a:defRPr><a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/></a:defRPr></a:lvl1pPr>';
  it.each([
    ['<a:rPr><a:latin typeface="+mj-lt"/><a:ea typeface="E"/></a:rPr>', "Q3增长", "", ["E", "Major", undefined]],
    ["", "Q3增长", level, ["E", "L", undefined]],
    ["", "Q3", level, ["L", undefined, "E"]],
    ["", "مرحبا", level, ["L", undefined, undefined]],
    // The run keeps the theme's font as its only family, and the theme's font for the script is only used for drawing.
    ["", "Q3增长", themed, ["Minor", undefined, "MinorSc"]],
    ['<a:rPr lang="en-US" altLang="zh-CN"/>', "Q3", themed, ["Minor", undefined, "MinorSc"]],
    ['<a:rPr lang="ja-JP"/>', "増", themed, ["Minor", undefined, "MinorJa"]],
    ['<a:rPr lang="en-US"/>', "増える", themed, ["Minor", undefined, "MinorJa"]],
    ['<a:rPr lang="ko-KR"/>', "增", themed, ["Minor", undefined, undefined]],
    // This is the case in tables, which don't inherit from a master.
    ["", "增长", "<a:lvl1pPr/>", ["Minor", undefined, "MinorSc"]],
    ['<a:rPr><a:latin typeface="L"/></a:rPr>', "增长", themed, ["Minor", "L", "MinorSc"]],
    ['<a:rPr><a:ea typeface="E"/></a:rPr>', "增长", themed, ["E", "Minor", undefined]],
  ])("has the Latin and the East Asian font for %s%s", (rPr, text, inherited, families) => {
    const { fontFamily, latinFamily, eaFamily } = run(rPr, text, inherited) ?? {};
    expect([fontFamily, latinFamily, eaFamily]).toEqual(families);
  });

  it("overrides or inherits the level's defaults", () => {
    const level = '<a:lvl1pPr><a:defRPr b="1" i="1" cap="all" sz="1800"/></a:lvl1pPr>';
    expect(run('<a:rPr b="0" cap="none" sz="x" kern="0" baseline="-25000" spc="x"/>', "x", level)).toStrictEqual({
      text: "x",
      bold: false,
      italic: true,
      inheritedItalic: true,
      underline: false,
      kern: 0,
      baseline: -25,
      fontImplicit: true,
      fontSize: 18,
      fontSizeImplicit: true,
      fontFamily: "Minor",
      eaFamily: "MinorSc",
      color: "#111111",
      colorFollowsTheme: true,
      colorInherited: true,
    });
  });

  it.each([`<a:uFill>${solidFill(rgb("FF0000"))}</a:uFill>`, `<a:uLn>${solidFill(rgb("FF0000"))}</a:uLn>`])(
    "has an underline of its own colour by %s",
    (underline) => {
      expect(run(`<a:rPr u="sng">${underline}</a:rPr>`)).toMatchObject({ color: "#111111", underlineColor: "#FF0000" });
    },
  );

  const stops = `<a:gs pos="0">${rgb("000001")}</a:gs><a:gs pos="100000">${rgb("000002")}</a:gs>`;
  it.each([
    [solidFill(rgb("FF0000")), "#FF0000", undefined, undefined],
    [solidFill(scheme("accent1")), "#4472C4", true, undefined],
    [`<a:gradFill><a:gsLst>${stops}</a:gsLst></a:gradFill>`, "#000002", true, true],
    ['<a:hlinkClick r:id="rId1"/>', "#0563C1", true, true],
    [`${solidFill(rgb("FF0000"))}<a:hlinkClick r:id="rId1"/>`, "#0563C1", true, true],
    ['<a:hlinkClick r:id="rId9"/>', "#111111", true, true],
    ['<a:hlinkClick r:id="" action="ppaction://hlinkshowjump?jump=nextslide"/>', "#0563C1", true, true],
    ['<a:hlinkClick r:id="" action="ppaction://noaction"/>', "#111111", true, true],
  ])("takes its colour from %s", (content, ...expected) => {
    const read = run(`<a:rPr>${content}</a:rPr>`);
    expect([read?.color, read?.colorFollowsTheme, read?.colorInherited]).toEqual(expected);
  });

  it.each([
    ['<a:blipFill><a:blip r:embed="rId2"/></a:blipFill>', { type: "image", mediaRef: "letters.png", mode: "stretch" }],
    ['<a:pattFill prst="dkVert"/>', { type: "pattern", preset: "dkVert" }],
    [`${solidFill(rgb("FF0000"))}<a:pattFill/>`, undefined],
  ])("is filled by %s", (fill, texture) => {
    const read = run(`<a:rPr>${fill}</a:rPr>`);
    if (texture) expect(read?.texture).toMatchObject(texture);
    else expect(read).not.toHaveProperty("texture");
  });

  it.each([
    ["tx", "#00FF00"],
    ["other", "#0563C1"],
  ])("a link that asks for the colour %s is written in %s", (val, color) => {
    const ext = `<a:extLst><a:ext><ahyp:hlinkClr val="${val}"/></a:ext></a:extLst>`;
    const link = `<a:hlinkClick r:id="rId1">${ext}</a:hlinkClick>`;
    const green = solidFill(rgb("00FF00"));
    expect(run(`<a:rPr>${green}${link}</a:rPr>`)?.color).toBe(color);
    const level = `<a:lvl1pPr><a:defRPr>${green}</a:defRPr></a:lvl1pPr>`;
    expect(run(`<a:rPr>${link}</a:rPr>`, "x", level)?.color).toBe(color);
  });

  it("underlines a link unless told not to", () => {
    const link = '<a:hlinkClick r:id="rId1" tooltip="t"/>';
    const linked = { hyperlink: "slide:2", hyperlinkTooltip: "t" };
    expect(run(`<a:rPr>${link}</a:rPr>`)).toMatchObject({ ...linked, underline: true, underlineImplicit: true });
    expect(run(`<a:rPr u="none">${link}</a:rPr>`)).toMatchObject({ ...linked, underline: false });
  });
});
