import { describe, expect, it } from "vitest";
import {
  type FillPatch,
  patchElementFill,
  patchElementStroke,
  type StrokePatch,
  srgbClrXml,
  srgbHex,
} from "../index.ts";

const shape = (properties: string, nvPr = "") =>
  `<p:sp><p:nvSpPr><p:nvPr>${nvPr}</p:nvPr></p:nvSpPr><p:spPr bwMode="auto"${properties ? `>${properties}</p:spPr>` : "/>"}<p:txBody/></p:sp>`;
const solid = (rgb: string, modifiers = "") =>
  `<a:solidFill><a:srgbClr val="${rgb}"${modifiers ? `>${modifiers}</a:srgbClr>` : "/>"}</a:solidFill>`;
const RECT = '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>';
const RED = solid("FF0000");
const STOPS = [
  { pos: 1.2, color: "#000000" },
  { pos: -0.1, color: "#FFFFFF00" },
];
const GS_LST =
  '<a:gsLst><a:gs pos="100000"><a:srgbClr val="000000"/></a:gs>' +
  '<a:gs pos="0"><a:srgbClr val="FFFFFF"><a:alpha val="0"/></a:srgbClr></a:gs></a:gsLst>';

describe("colours", () => {
  it("takes either case, with or without the hash, and writes alpha only when there is some", () => {
    expect(srgbHex("#ffffff")).toBe("FFFFFF");
    expect(srgbClrXml("abcdefFF")).toBe('<a:srgbClr val="ABCDEF"/>');
    expect(srgbClrXml("#abcdef80")).toBe('<a:srgbClr val="ABCDEF"><a:alpha val="50196"/></a:srgbClr>');
    expect(() => srgbHex("#11223344")).toThrow('Invalid color "#11223344": expected #RRGGBB.');
  });

  it.each(["red", "#FFF", " #FFFFFF", "#FFFFFF\n", "None", '"/><x'])("refuses %j", (color) => {
    const message = `Invalid color ${JSON.stringify(color)}: expected #RRGGBB or #RRGGBBAA.`;
    expect(() => patchElementFill(shape(""), color)).toThrow(message);
  });
});

describe("patchElementFill", () => {
  const themed =
    '<a:solidFill><a:schemeClr val="accent1"><a:lumMod val="5"/><a:alpha val="7"/></a:schemeClr></a:solidFill>';
  const gradient = (content: string) => `<a:gradFill flip='x'>${content}<a:tileRect l="1"/></a:gradFill>`;
  const ownPath = '<a:path path="rect"><a:fillToRect l="1"/></a:path>';
  const path = (kind: string, edge: number) =>
    `<a:path path="${kind}"><a:fillToRect l="${edge}" t="${edge}" r="${edge}" b="${edge}"/></a:path>`;
  const linear = gradient('<a:gsLst/><a:lin ang="1" scaled="0"/>');
  const radial = gradient(`<a:gsLst/>${ownPath}`);
  const line = `<a:ln>${solid("00FF00")}</a:ln>`;

  it.each<[string, string, FillPatch, string]>([
    ["gives a bare shape a rectangle", "", "#ff0000", RECT + RED],
    ["needs no geometry for no fill", "", "none", "<a:noFill/>"],
    [
      "goes between geometry and line",
      `<a:xfrm/><a:custGeom/>${line}`,
      "#FF0000",
      `<a:xfrm/><a:custGeom/>${RED}${line}`,
    ],
    ["keeps only the alpha of the old colour", themed, "#FF0000", solid("FF0000", '<a:alpha val="7"/>')],
    ["lets an opaque alpha byte remove the alpha", themed, "#FF0000FF", RED],
    ["replaces only the first fill", "<a:grpFill/><a:noFill/>", "#FF0000", `${RED}<a:noFill/>`],
    ["takes a raw fill literally", RED, { rawFillXml: '<a:blipFill x="$&amp;$1"/>' }, '<a:blipFill x="$&amp;$1"/>'],
    [
      "builds a gradient over another fill",
      RED,
      { stops: STOPS, angle: -2.5 },
      `<a:gradFill rotWithShape="1">${GS_LST}<a:lin ang="21599998" scaled="1"/></a:gradFill>`,
    ],
    [
      "keeps what else a gradient has",
      linear,
      { stops: STOPS, angle: 2.5 },
      gradient(`${GS_LST}<a:lin ang="3" scaled="0"/>`),
    ],
    [
      "makes a linear gradient radial",
      linear,
      { stops: STOPS, radial: true },
      gradient(GS_LST + path("circle", 50000)),
    ],
    ["makes a path gradient linear", radial, { stops: STOPS }, gradient(`${GS_LST}<a:lin ang="0" scaled="1"/>`)],
    ["keeps a path of the same kind", radial, { stops: STOPS, path: "rect" }, gradient(GS_LST + ownPath)],
    ["keeps any path for radial", radial, { stops: STOPS, radial: true }, gradient(GS_LST + ownPath)],
    [
      "moves the focus",
      radial,
      { stops: STOPS, path: "rect", fillTo: { l: 1, t: 1, r: 1, b: 1 } },
      gradient(GS_LST + path("rect", 100000)),
    ],
  ])("%s", (_, before, patch, after) => {
    expect(patchElementFill(shape(before), patch)).toBe(shape(after));
    expect(patchElementFill(shape(after), patch)).toBe(shape(after));
  });

  it("a filled placeholder keeps its inherited geometry, and a graphic frame isn't changed", () => {
    expect(patchElementFill(shape("", "<p:ph/>"), "#FF0000")).toBe(shape(RED, "<p:ph/>"));
    expect(patchElementFill("<p:graphicFrame/>", "#FF0000")).toBe("<p:graphicFrame/>");
  });
});

describe("patchElementStroke", () => {
  const red = { color: "#FF0000", widthEmu: 12700.5 };
  const ln = (content: string, attributes = "") =>
    `<a:ln${attributes} w="12701">${content}<a:tailEnd type="arrow"/></a:ln>`;
  const dot = '<a:prstDash val="dot"/>';
  const custom = '<a:custDash><a:ds d="1" sp="2"/></a:custDash>';

  it.each<[string, string, StrokePatch | null, string]>([
    ["adds no geometry for no line", RED, null, `${RED}<a:ln><a:noFill/></a:ln>`],
    ["takes only the fill from a line", ln(RED + dot, ' cap="sq"'), null, ln(`<a:noFill/>${dot}`, ' cap="sq"')],
    [
      "builds a whole line, in schema order",
      "<a:noFill/><a:effectLst/>",
      { ...red, cap: "rnd", compound: "dbl", dash: "dot", join: "miter" },
      `${RECT}<a:noFill/><a:ln w="12701" cap="rnd" cmpd="dbl">${RED}${dot}<a:miter lim="800000"/></a:ln><a:effectLst/>`,
    ],
    [
      "opens an empty line without doubling its width",
      "<a:ln w='1'/>",
      { ...red, cap: "sq" },
      `<a:ln cap="sq" w="12701">${RED}</a:ln>`,
    ],
    [
      "leaves what the patch doesn't name",
      ln(`${dot}<a:round/>`, ' cmpd="tri"'),
      red,
      ln(`${RED}${dot}<a:round/>`, ' cmpd="tri"'),
    ],
    ["removes dash and compound", ln(RED + dot, ' cmpd="tri"'), { ...red, dash: "solid", compound: "sng" }, ln(RED)],
    [
      "keeps a custom dash ahead of the join",
      ln(`${RED}${custom}<a:round/>`),
      { ...red, join: "bevel" },
      ln(`${RED}${custom}<a:bevel/>`),
    ],
    ["makes a line with a custom dash solid", ln(RED + custom), { ...red, dash: "solid" }, ln(RED)],
    [
      "replaces a custom dash by a preset",
      ln(RED + custom),
      { ...red, dash: '$&"' },
      ln(`${RED}<a:prstDash val="$&amp;&quot;"/>`),
    ],
    [
      "prefers a gradient to the colour",
      ln(RED),
      { ...red, color: "bad", gradient: { stops: STOPS, angle: 5 } },
      ln(`<a:gradFill rotWithShape="1">${GS_LST}<a:lin ang="5" scaled="1"/></a:gradFill>`),
    ],
  ])("%s", (_, before, patch, after) => {
    expect(patchElementStroke(shape(before), patch)).toBe(shape(after));
    expect(patchElementStroke(shape(after), patch)).toBe(shape(after));
  });
});
