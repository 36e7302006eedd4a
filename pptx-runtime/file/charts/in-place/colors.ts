/** Gives a new series or slice the format of its neighbour, with a colour of its own. */
import { sliceSpan, xmlTag } from "../../../../ooxml/index.ts";
import { solidFillXml, srgbClrXml } from "../../patch/index.ts";
import type { SpanPatch } from "../text/span-patches.ts";
import type { XmlSpanNode } from "../text/span-tree.ts";
import { adding, removing, replacing, spanOf } from "./elements.ts";

const LINE_PLOTS = new Set(["c:lineChart", "c:line3DChart", "c:scatterChart", "c:radarChart"]);
/** The plots in which each point has a colour of its own. */
const ROUND_PLOTS = new Set(["c:pieChart", "c:pie3DChart", "c:doughnutChart", "c:ofPieChart"]);
/** The elements that come after the format (`c:spPr`) of a series or a point. */
const AFTER_LOOKS = [
  "invertIfNegative",
  "pictureOptions",
  "marker",
  "explosion",
  "dPt",
  "dLbls",
  "trendline",
  "errBars",
  "cat",
  "xVal",
  "val",
  "yVal",
  "smooth",
  "shape",
  "extLst",
];

const AFTER_LINE = ["effectLst", "effectDag", "scene3d", "sp3d", "extLst"];

const ACCENTS = 6;
/** The shades for further series when all accents are in use. */
const SHADES: readonly (readonly [name: string, val: number][])[] = [
  [],
  [["lumMod", 60000]],
  [
    ["lumMod", 80000],
    ["lumOff", 20000],
  ],
];

export function usedColors(owners: readonly XmlSpanNode[], plot?: XmlSpanNode): Set<string> {
  return new Set(owners.flatMap((owner) => signature(colorOf(owner, plot)) ?? []));
}

/**
 * The patches that give a copy of `owner`, a series of the `plot` or a point, the first colour that isn't in `used`. The
 * colour is added there.
 */
export function freshColor(owner: XmlSpanNode, used: Set<string>, plot?: XmlSpanNode): SpanPatch[] {
  const own = colorOf(owner, plot);
  const properties = owner.child("c:spPr");
  // A series without a colour of its own gets one by its position.
  if (!own) return properties?.child("a:gradFill") ? [{ ...spanOf(properties), text: "" }] : [];

  const choices = SHADES.flatMap((shades) =>
    Array.from({ length: ACCENTS }, (_, at) => ({ accent: `accent${at + 1}`, shades })),
  );
  const keyOf = ({ accent, shades }: (typeof choices)[number]) => [accent, ...shades].join();
  // The theme's colours are used in their order. The existing series may have copies of the first ones.
  const next = used.size % choices.length;
  const inTurn = [...choices.slice(next), ...choices.slice(0, next)];
  const choice = inTurn.find((candidate) => !used.has(keyOf(candidate))) ?? inTurn[0];
  if (!choice) return [];
  used.add(keyOf(choice));
  const { prefix } = own;
  const shades = choice.shades.map(([name, val]) => xmlTag(prefix + name, { val })).join("");
  const text = xmlTag(`${prefix}schemeClr`, { val: choice.accent }, shades);

  return recoloring(owner, own, text);
}

/** Replaces the colour `own` in the fill, the line, the marker, and the boxes of labels. */
function recoloring(owner: XmlSpanNode, own: XmlSpanNode, text: string): SpanPatch[] {
  const labels = owner.child("c:dLbls");
  const boxed = [labels, ...(labels?.all("c:dLbl") ?? [])];
  return [owner, owner.child("c:marker"), ...boxed]
    .map((part) => part?.child("c:spPr"))
    .flatMap((place) => place?.descendants("a:solidFill") ?? [])
    .flatMap((fill) => fill.children.slice(0, 1))
    .filter((color) => sliceSpan(color.xml, color) === sliceSpan(own.xml, own))
    .map((color) => ({ ...spanOf(color), text }));
}

/** Gives a series of the `plot`, or a point, this colour. */
export function coloring(owner: XmlSpanNode, color: string, plot?: XmlSpanNode): SpanPatch[] {
  const own = colorOf(owner, plot);
  if (own) return recoloring(owner, own, srgbClrXml(color));
  const fill = solidFillXml(color);
  const properties = owner.child("c:spPr");
  const outline = properties?.child("a:ln");
  const look = (content: string) => `<c:spPr>${content}</c:spPr>`;
  if (!isLinePlot(plot)) {
    // Invisible bars, on which others are stacked, stay invisible.
    if (properties?.child("a:noFill")) return [];
    // A gradient or a pattern is replaced.
    const kept = outline ? sliceSpan(outline.xml, outline) : "";
    return properties ? replacing(properties, look(fill + kept)) : adding(owner, look(fill), AFTER_LOOKS);
  }
  if (outline?.child("a:noFill")) {
    // The series has no line, so the markers get the colour.
    const marker = owner.child("c:marker");
    if (!marker) return adding(owner, `<c:marker>${look(fill)}</c:marker>`, AFTER_LOOKS.slice(3));
    return [...removing(marker.child("c:spPr")), ...adding(marker, look(fill), ["spPr", "extLst"])];
  }
  const line = outline ? sliceSpan(outline.xml, { start: outline.start, end: outline.openEnd }) : "<a:ln>";
  const rest = outline ? outline.innerXml : "";
  const drawn = `${line.replace(/\/>$/, ">")}${fill}${rest}</a:ln>`;
  if (outline) return replacing(outline, drawn);
  return properties ? adding(properties, drawn, AFTER_LINE) : adding(owner, look(drawn), AFTER_LOOKS);
}

export function isRoundPlot({ name }: XmlSpanNode): boolean {
  return ROUND_PLOTS.has(name);
}

function isLinePlot(plot: XmlSpanNode | undefined): boolean {
  return plot !== undefined && LINE_PLOTS.has(plot.name);
}

/** The colour of a line, or of an area within its outline. */
function colorOf(owner: XmlSpanNode, plot: XmlSpanNode | undefined): XmlSpanNode | undefined {
  const properties = owner.child("c:spPr");
  const drawn = isLinePlot(plot) ? properties?.child("a:ln") : properties;
  return drawn?.child("a:solidFill")?.children[0];
}

function signature(color: XmlSpanNode | undefined): string | undefined {
  return (
    color && [color.attr("val"), ...color.children.map((shade) => [shade.name.slice(2), shade.attr("val")])].join()
  );
}
