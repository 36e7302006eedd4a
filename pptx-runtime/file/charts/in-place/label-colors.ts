/** Changes the colours and fonts of a chart's texts, and gives the labels on its marks colours of their own. */

import { sliceSpan, xmlTag } from "../../../../ooxml/index.ts";
import {
  familySlots,
  isCjkFontFamily,
  patchEaSlot,
  patchFontSlots,
  slotsXml,
  solidFillXml,
} from "../../patch/index.ts";
import { patchXml, type SpanPatch } from "../text/span-patches.ts";
import type { XmlSpanNode } from "../text/span-tree.ts";
import { chartTag, settingsXml, textDefaultsXml } from "../write/fragments.ts";
import { isRoundPlot } from "./colors.ts";
import { adding, replacing, spanOf } from "./elements.ts";

const AFTER_TEXT = ["externalData", "printSettings", "userShapes", "extLst"];
/** The elements that follow the labels of a series. */
export const AFTER_LABELS = ["trendline", "errBars", "cat", "xVal", "val", "yVal", "smooth", "shape", "extLst"];
const BEFORE_LETTERS = ["c:idx", "c:layout", "c:tx", "c:numFmt", "c:spPr"];
/** The elements that a single label doesn't take over unchanged from its group. */
const OF_GROUPS = ["c:dLbl", "c:txPr", "c:dLblPos", "c:showLeaderLines", "c:leaderLines", "c:extLst"];

/** Patches that give all texts of a chart one colour, including those with a colour of their own. */
export function textColorPatches(chartSpace: XmlSpanNode, color: string): SpanPatch[] {
  const own = ["c:txPr", "c:rich"].flatMap((name) => chartSpace.descendants(name));
  return [
    ...own.flatMap((letters) => replacing(letters, recolouredXml(letters, color))),
    ...(chartSpace.child("c:txPr") ? [] : adding(chartSpace, textDefaultsXml(solidFillXml(color)), AFTER_TEXT)),
  ];
}

/**
 * Patches that give all texts of a chart the same fonts. Without an East Asian one, such text gets that of the theme,
 * unless the other font has its characters.
 */
export function textFontPatches(chartSpace: XmlSpanNode, font: string | undefined, eaFont?: string): SpanPatch[] {
  const eastAsian = eaFont ?? (font && isCjkFontFamily(font) ? font : undefined);
  const looks = ["c:txPr", "c:rich"]
    .flatMap((name) => chartSpace.descendants(name))
    .flatMap((letters) => ["a:defRPr", "a:rPr"].flatMap((name) => letters.descendants(name)));
  const slots = slotsXml({ ...(font ? familySlots(font) : {}), ...(eastAsian && { ea: eastAsian }) });
  return [
    ...looks.flatMap((look) => {
      const text = sliceSpan(look.xml, look);
      return replacing(look, patchEaSlot(font ? patchFontSlots(text, font) : text, eastAsian));
    }),
    ...(chartSpace.child("c:txPr") ? [] : adding(chartSpace, textDefaultsXml(slots), AFTER_TEXT)),
  ];
}

/** Patches for the labels of each series, or of each point of a pie. Labels without a new colour stay unchanged. */
export function labelColorPatches(
  plots: readonly XmlSpanNode[],
  colors: readonly (string | undefined)[] = [],
): SpanPatch[] {
  const series = plots.flatMap((plot) => plot.all("c:ser").map((node) => ({ node, plot })));
  return series.flatMap(({ node, plot }, position) => {
    const own = node.child("c:dLbls");
    const labels = own ?? plot.child("c:dLbls");
    const color = colors[position];
    if (!labels || labels.child("c:delete") || !(isRoundPlot(plot) ? colors.some(Boolean) : color)) return [];
    const patches = isRoundPlot(plot)
      ? colors.flatMap((slice, at) => (slice ? pointLabel(labels, at, slice, plot) : []))
      : [labels, ...labels.all("c:dLbl")].flatMap((label) => (color ? lettersIn(label, color) : []));
    const text = patchXml(labels.xml, patches, spanOf(labels));
    return own ? replacing(own, text) : adding(node, text, AFTER_LABELS);
  });
}

function pointLabel(labels: XmlSpanNode, at: number, color: string, plot: XmlSpanNode): SpanPatch[] {
  const own = labels.all("c:dLbl").find((label) => label.child("c:idx")?.attr("val") === String(at));
  if (own) return own.child("c:delete") ? [] : lettersIn(own, color);
  const place = labels.child("c:dLblPos")?.attr("val") ?? "bestFit";
  // Without a position, an application might move the label off its slice. A doughnut's labels have only one position.
  const dLblPos = plot.name === "c:doughnutChart" ? undefined : place === "bestFit" ? "ctr" : place;
  return addingLabel(labels, at, lettersXml(labels, color), dLblPos);
}

/** Gives a point a label of its own, which otherwise looks like those of its group. */
export function addingLabel(
  labels: XmlSpanNode,
  at: number,
  letters: string,
  dLblPos: string | undefined,
): SpanPatch[] {
  const shared = (isBefore: boolean) =>
    labels.children
      .filter(({ name }) => !OF_GROUPS.includes(name) && BEFORE_LETTERS.includes(name) === isBefore)
      .map((child) => sliceSpan(child.xml, child))
      .join("");
  const [start, end] = [settingsXml({ idx: at }) + shared(true), settingsXml({ dLblPos }) + shared(false)];
  return [{ start: labels.openEnd, end: labels.openEnd, text: chartTag("dLbl", start, letters, end) }];
}

function lettersIn(label: XmlSpanNode, color: string): SpanPatch[] {
  const letters = label.child("c:txPr");
  const text = lettersXml(label, color);
  if (letters) return replacing(letters, text);
  const start = label.children.findLast(({ name }) => ["c:dLbl", ...BEFORE_LETTERS].includes(name))?.end;
  return [{ start: start ?? label.openEnd, end: start ?? label.openEnd, text }];
}

/** The text properties of a label in another colour. */
function lettersXml(label: XmlSpanNode, color: string): string {
  const letters = label.child("c:txPr");
  return letters ? recolouredXml(letters, color) : textDefaultsXml(solidFillXml(color));
}

function recolouredXml(letters: XmlSpanNode, color: string): string {
  const fill = solidFillXml(color);
  const looks = ["a:defRPr", "a:rPr"]
    .flatMap((name) => letters.descendants(name))
    .map((look) => {
      const kept = (isOutline: boolean) =>
        look.children
          .filter(({ name }) => !/^a:\w+Fill$/.test(name) && (name === "a:ln") === isOutline)
          .map((child) => sliceSpan(child.xml, child))
          .join("");
      const attributes = Object.fromEntries(look.element.attrs());
      return { ...spanOf(look), text: xmlTag(look.element.name, attributes, kept(true) + fill + kept(false)) };
    });
  return patchXml(letters.xml, looks, spanOf(letters));
}
