import { describe, expect, it } from "vitest";
import { RELATIONSHIP_NS } from "../../../../ooxml/index.ts";
import type { ParagraphModel, PPrDirtyFlags, RunModel, TextBodyModel } from "../../model/index.ts";
import { isCjkFontFamily, patchElementPPr, patchTextElementXml, rebuildTxBody } from "../index.ts";

const shape = (paragraphs: string) =>
  `<p:sp><p:spPr/><p:txBody><a:bodyPr x="1"><a:normAutofit/></a:bodyPr><a:lstStyle><a:lvl1pPr/></a:lstStyle>${paragraphs}</p:txBody><p:extLst/></p:sp>`;
const element = (...paragraphs: ParagraphModel[]): { text: TextBodyModel } => ({
  text: { paragraphs, insets: { l: 0, t: 0, r: 0, b: 0 }, autofit: "none", wrap: true },
});
const paragraph = (...texts: string[]): ParagraphModel => ({ runs: texts.map((text) => ({ text })) });
const run = (text: string, rPr = "<a:rPr/>") => `<a:r>${rPr}<a:t>${text}</a:t></a:r>`;
const props = (children: string) => `<a:rPr>${children}</a:rPr>`;
const solid = (rgb: string) => `<a:solidFill><a:srgbClr val="${rgb}"/></a:solidFill>`;
const slots = (family: string, ...names: string[]) => names.map((name) => `<a:${name} typeface="${family}"/>`).join("");

function expectText(paragraphs: ParagraphModel[], before: string, after: string): void {
  expect(patchTextElementXml(element(...paragraphs), shape(before))).toBe(shape(after));
  expect(patchTextElementXml(element(...paragraphs), shape(after))).toBe(shape(after));
}

describe("run properties", () => {
  const red = { color: "#FF000080" };
  const RED = solid("FF0000");
  const outline = `<a:ln>${solid("000000")}</a:ln>`;
  const underline = `<a:uFill>${solid("000000")}</a:uFill>`;
  const rgb = (value: string, modifiers: string) =>
    props(`<a:solidFill><a:srgbClr val="${value}">${modifiers}</a:srgbClr></a:solidFill>`);
  const link = (rest = "") => `<a:hlinkClick xmlns:r="${RELATIONSHIP_NS}" r:id="rId2"${rest}/>`;
  const jump = props('<a:hlinkClick r:id="" action="ppaction://x"/>');
  const inTextColor =
    '<a:extLst><a:ext uri="{A12FA001-AC4F-418D-AE19-62706E023703}"><ahyp:hlinkClr ' +
    'xmlns:ahyp="http://schemas.microsoft.com/office/drawing/2018/hyperlinkcolor" val="tx"/></a:ext></a:extLst>';
  const redLink = link().replace("/>", `>${inTextColor}</a:hlinkClick>`);
  const arial = { fontFamily: "Arial" };

  it.each<[string, string, Partial<RunModel>, string]>([
    [
      "new attributes go first",
      '<a:rPr lang="en"/>',
      { ...red, colorFollowsTheme: true, bold: true, italic: false, fontSize: 18 },
      '<a:rPr sz="1800" i="0" b="1" lang="en"/>',
    ],
    [
      "stated decorations are switched off",
      `<a:rPr u='sng' strike="dblStrike" baseline="1" spc="2"/>`,
      {},
      '<a:rPr u="none" strike="noStrike" baseline="0" spc="2"/>',
    ],
    [
      "decorations are switched on",
      "<a:rPr/>",
      { underline: true, strike: true, baseline: -25 },
      '<a:rPr baseline="-25000" strike="sngStrike" u="sng"/>',
    ],
    [
      "implicit values aren't pinned",
      "<a:rPr/>",
      { ...arial, fontImplicit: true, fontSize: 9, fontSizeImplicit: true, underline: true, underlineImplicit: true },
      "<a:rPr/>",
    ],
    [
      "missing properties are built",
      "",
      { ...red, ...arial, kern: 0, eaFontExplicit: true, eaFont: "宋体", hyperlinkRId: "rId2" },
      `<a:rPr kern="0">${RED}${slots("Arial", "latin")}${slots("宋体", "ea")}${slots("Arial", "cs")}${redLink}</a:rPr>`,
    ],
    [
      "new properties don't pin an inherited colour",
      "",
      { ...red, colorFollowsTheme: true, colorInherited: true },
      "<a:rPr/>",
    ],
    [
      "a link's underline is switched off",
      "<a:rPr/>",
      { underline: false, underlineImplicit: true },
      '<a:rPr u="none"/>',
    ],
    ["new properties can switch inherited bold off", "", { bold: false }, '<a:rPr b="0"/>'],
    ["a colour goes after the outline", props(outline + underline), red, props(outline + RED + underline)],
    [
      "a colour keeps alpha, not what would shift it",
      rgb("111111", '<a:lumMod val="5"/><a:alpha val="7"/>'),
      red,
      rgb("FF0000", '<a:alpha val="7"/>'),
    ],
    [
      "an unchanged colour keeps its modifiers",
      rgb("ff0000", '<a:lumMod val="0"/>'),
      { color: "#000000" },
      rgb("ff0000", '<a:lumMod val="0"/>'),
    ],
    ["a colour replaces a theme colour", props('<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>'), red, props(RED)],
    ["a colour replaces another kind of fill", props("<a:noFill/>"), red, props(RED)],
    [
      "a link goes before a mouse-over link",
      props("<a:hlinkMouseOver/><a:extLst/>"),
      { hyperlinkRId: "rId2", hyperlinkTooltip: "$1$$&" },
      props(`${link(' tooltip="$1$$&amp;"')}<a:hlinkMouseOver/><a:extLst/>`),
    ],
    ["a link with the same id stays", props(link()), { hyperlinkRId: "rId2", hyperlinkTooltip: "new" }, props(link())],
    [
      "a new link keeps the colour that its text has",
      props(RED),
      { ...red, hyperlinkRId: "rId2" },
      props(RED + redLink),
    ],
    ["a colour chosen for a link is shown", props(link()), { ...red, hyperlinkRId: "rId2" }, props(RED + redLink)],
    [
      "and for a jump",
      jump,
      red,
      props(`${RED}<a:hlinkClick r:id="" action="ppaction://x">${inTextColor}</a:hlinkClick>`),
    ],
    ["a link goes", props(`${link()}<a:rtl/>`), {}, props("<a:rtl/>")],
    ["a jump action stays", jump, {}, jump],
    [
      "a Latin family keeps charset and theme font",
      props('<a:latin typeface="SimSun" charset="1"/><a:ea typeface="+mn-ea"/>'),
      arial,
      props(`<a:latin typeface="Arial" charset="1"/><a:ea typeface="+mn-ea"/>${slots("Arial", "cs")}`),
    ],
    [
      "a Latin family clears a Latin East Asian slot",
      props(slots("Calibri", "ea")),
      arial,
      props(slots("Arial", "latin", "cs")),
    ],
    [
      "a Latin family keeps a CJK slot",
      props(slots("宋体", "ea")),
      arial,
      props(slots("Arial", "latin") + slots("宋体", "ea") + slots("Arial", "cs")),
    ],
    [
      "a CJK family takes all slots, in order",
      props(`${slots("A", "cs", "latin")}<a:sym/>`),
      { fontFamily: "KaiTi" },
      props(`${slots("KaiTi", "latin", "ea", "cs")}<a:sym/>`),
    ],
    [
      "a family goes in literally",
      props(`${RED}<a:rtl/>`),
      { fontFamily: `$'"&` },
      props(`${RED}${slots("$'&quot;&amp;", "latin", "cs")}<a:rtl/>`),
    ],
    [
      "comments and unknown children stay",
      props("<!--<a:latin/>--><x-y.z/><a:latin/>"),
      arial,
      props(`<!--<a:latin/>--><x-y.z/>${slots("Arial", "latin", "cs")}`),
    ],
    [
      "an East Asian font alone",
      props(slots("A", "cs")),
      { ...arial, fontFamilyExplicit: false, eaFontExplicit: true, eaFont: "黑体" },
      props(slots("黑体", "ea") + slots("A", "cs")),
    ],
    [
      "a cleared East Asian font beats the family",
      "<a:rPr/>",
      { fontFamily: "黑体", eaFontExplicit: true },
      props(slots("黑体", "latin", "cs")),
    ],
  ])("%s", (_, before, model, after) => {
    expectText(
      [{ runs: [{ text: "x", ...model }] }],
      `<a:p>${run("x", before)}</a:p>`,
      `<a:p>${run("x", after)}</a:p>`,
    );
  });

  it("knows CJK families by name", () => {
    expect([" PingFang SC ", "微软雅黑", "Segoe UI", " ", undefined].map(isCjkFontFamily)).toEqual([
      true,
      true,
      false,
      false,
      false,
    ]);
  });
});

describe("patchTextElementXml", () => {
  const marked = (text: string) => run(text, '<a:rPr lang="en"/>');

  it("only rewrites the changed runs as long as all runs match the XML", () => {
    const body = (text: string) =>
      `<a:p><a:pPr rtl="1"/>${marked("&quot;a")}<a:br><a:rPr sz="1"/></a:br>${marked(text)}<a:endParaRPr/></a:p><a:p/>`;
    expectText([paragraph('"a', "\n", "<$&>\ud800\0😀"), paragraph()], body("b"), body("&lt;$&amp;&gt;😀"));
    expectText([paragraph("a")], "<a:p><a:r><a:rPr/><a:t/></a:r></a:p>", `<a:p>${run("a")}</a:p>`);
  });

  it.each<[string, ParagraphModel[], string]>([
    [
      "a paragraph was split between runs",
      [paragraph("a"), paragraph("b")],
      `<a:p>${run("a")}</a:p><a:p>${run("b")}</a:p>`,
    ],
    ["a run became a break", [paragraph("a", "\n")], `<a:p>${run("a")}<a:br/></a:p>`],
    [
      "inherited bold is off",
      [{ runs: [{ text: "a", bold: false, cap: "all" }] }],
      `<a:p>${run("a", '<a:rPr b="0" cap="all"/>')}</a:p>`,
    ],
  ])("regenerates the paragraphs when %s", (_, paragraphs, after) => {
    expectText(paragraphs, `<a:p>${marked("a")}${marked("b")}</a:p>`, after);
  });

  const field = (rPr: string) => `<a:fld id="{1}" type="slidenum">${rPr}<a:pPr/><a:t>2</a:t></a:fld>`;
  const number = { text: "2", field: "slidenum" };
  const tabs = "<a:pPr><a:tabLst/></a:pPr>";
  const mark = (attributes = "") => `<a:endParaRPr${attributes} lang="en"/>`;
  const large = { runs: [{ text: "", fontSize: 40 }] };

  it.each<[string, ParagraphModel[], string, string]>([
    [
      "a field",
      [{ runs: [{ text: "b" }, { ...number, bold: true }] }],
      tabs + marked("a") + field("<a:rPr/>"),
      tabs + marked("b") + field('<a:rPr b="1"/>'),
    ],
    ["a run that gains a line feed", [paragraph("b\nc")], marked("a"), `${marked("b")}<a:br/>${marked("c")}`],
    ["a run without a text element", [paragraph("b")], '<a:r><a:rPr lang="en"/></a:r>', marked("b")],
    ["an empty line", [large], tabs + mark(), tabs + mark(' sz="4000"')],
    ["an empty line that has a run", [large], marked("") + mark(), marked("") + mark(' sz="4000"')],
    ["an empty line without a mark", [large], tabs, tabs + run("", '<a:rPr sz="4000"/>')],
    ["an emptied run", [paragraph("")], marked("a") + mark(' sz="1"'), marked("") + mark()],
  ])("changes %s in place", (_, paragraphs, before, after) => {
    expectText(paragraphs, `<a:p>${before}</a:p>`, `<a:p>${after}</a:p>`);
  });

  it("only writes a paragraph anew if its runs don't match the XML, and its field keeps its id", () => {
    const kept = `<a:p>${tabs}${marked("a")}</a:p>`;
    expectText(
      [paragraph("a"), { runs: [{ text: "b" }, number] }],
      `${kept}<a:p>${field("")}</a:p>`,
      `${kept}<a:p>${run("b")}${field("<a:rPr/>").replace("<a:pPr/>", "")}</a:p>`,
    );
  });
});

describe("rebuildTxBody", () => {
  it("adds a text body to a shape in the right order, and none to a connector", () => {
    const model = { text: { ...element().text, anchor: "middle" as const } };
    const body = '<p:txBody><a:bodyPr anchor="ctr"/><a:lstStyle/><a:p/></p:txBody>';
    expect(rebuildTxBody(model, "<p:sp><p:spPr/><p:style></p:style><p:extLst/></p:sp>")).toBe(
      `<p:sp><p:spPr/><p:style></p:style>${body}<p:extLst/></p:sp>`,
    );
    expect(rebuildTxBody(model, " <p:cxnSp><p:spPr/></p:cxnSp>")).toBe(" <p:cxnSp><p:spPr/></p:cxnSp>");
  });

  it("doesn't mix the branches of alternate content", () => {
    const wrapped = (choice: string) =>
      `<mc:Choice>${shape(choice)}</mc:Choice><mc:Fallback>${shape("<a:p/>")}</mc:Fallback>`;
    expect(rebuildTxBody(element(paragraph("a")), wrapped("<a:p/>"))).toBe(wrapped(`<a:p>${run("a")}</a:p>`));
  });
});

describe("patchElementPPr", () => {
  const before = '<a:spcBef><a:spcPts val="1" /></a:spcBef>';
  const picture = '<a:pPr><a:buSzPct val="1"/><a:buBlip><a:blip/></a:buBlip><a:tabLst/></a:pPr>';

  it.each<[string, string, Partial<ParagraphModel>, PPrDirtyFlags, string]>([
    [
      "adds properties",
      "",
      { align: "center", level: 2 },
      { align: true, level: true },
      '<a:pPr lvl="2" algn="ctr"></a:pPr>',
    ],
    [
      "sets and removes attributes",
      `<a:pPr algn='l' lvl="1" marL="1" rtl="1"/>`,
      { align: "justify", indent: -1.5 },
      { align: true, level: true, indents: true },
      '<a:pPr indent="-1" algn="just" rtl="1"></a:pPr>',
    ],
    [
      "keeps groups that aren't flagged",
      `<a:pPr>${before}<a:defRPr/></a:pPr>`,
      { lineHeight: 150, spaceBefore: 9, spaceAfter: 6 },
      { lnSpc: true, spcAft: true },
      `<a:pPr><a:lnSpc><a:spcPct val="150000"/></a:lnSpc>${before}<a:spcAft><a:spcPts val="600"/></a:spcAft><a:defRPr/></a:pPr>`,
    ],
    [
      "replaces a picture bullet",
      picture,
      { bullet: { type: "number", color: "#11223344", sizePct: 80, font: "$&", startAt: 3 } },
      { bullet: true },
      '<a:pPr><a:buClr><a:srgbClr val="112233"/></a:buClr><a:buSzPct val="80000"/><a:buFont typeface="$&amp;"/><a:buAutoNum type="arabicPeriod" startAt="3"/><a:tabLst/></a:pPr>',
    ],
    [
      "goes on naming the text's colour and font",
      "<a:pPr><a:buClrTx/><a:buFontTx/><a:buNone/></a:pPr>",
      { bullet: { type: "char", color: "", font: "" } },
      { bullet: true },
      '<a:pPr><a:buClrTx/><a:buFontTx/><a:buChar char="•"/></a:pPr>',
    ],
    ["keeps a picture bullet that nothing replaces", picture, {}, { bullet: true }, picture],
  ])("%s", (_, pPr, properties, flags, expected) => {
    const body = (middle: string) => shape(`<a:p/><a:p>${middle}${run("a")}</a:p><a:p></a:p>`);
    const model = { ...paragraph("a"), ...properties };
    for (const xml of [body(pPr), body(expected)]) {
      expect(patchElementPPr(element(model, model, model), xml, { ...flags, paraIndices: [1] })).toBe(body(expected));
    }
  });

  it("changes nothing if the paragraphs don't match the model", () => {
    expect(patchElementPPr(element(paragraph(), paragraph()), shape("<a:p></a:p>"), { align: true })).toBeNull();
  });
});
