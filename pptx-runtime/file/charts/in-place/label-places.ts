/** Moves the labels of lines above or below their points, and those of columns to their foot. */

import { sliceSpan } from "../../../../ooxml/index.ts";
import { patchXml, type SpanPatch } from "../text/span-patches.ts";
import type { XmlSpanNode } from "../text/span-tree.ts";
import { adding, replacing, setting, spanOf } from "./elements.ts";
import { AFTER_LABELS, addingLabel } from "./label-colors.ts";

const AFTER_PLACE = [
  "showLegendKey",
  "showVal",
  "showCatName",
  "showSerName",
  "showPercent",
  "showBubbleSize",
  "separator",
  "extLst",
];

/**
 * Patches for the series whose points with labels below are listed. Their other labels are above. A label that was
 * dragged stays where it is.
 */
export function labelPlacePatches(
  plots: readonly XmlSpanNode[],
  below: readonly (readonly number[] | undefined)[] = [],
): SpanPatch[] {
  const series = plots.flatMap((plot) => plot.all("c:ser").map((node) => ({ node, plot })));
  return series.flatMap(({ node, plot }, position) => {
    const own = node.child("c:dLbls");
    const labels = own ?? plot.child("c:dLbls");
    const points = below[position];
    if (!points || !labels || labels.child("c:delete")) return [];
    const single = labels.all("c:dLbl").map((label) => ({ label, at: Number(label.child("c:idx")?.attr("val")) }));
    const letters = labels.child("c:txPr");
    const patches = [
      ...single.flatMap(({ label, at }) => {
        const place = points.includes(at) ? "b" : "t";
        const isFixed = label.child("c:delete") || label.child("c:layout")?.child("c:manualLayout");
        return isFixed || label.child("c:dLblPos")?.attr("val") === place
          ? []
          : setting(label, "dLblPos", place, AFTER_PLACE);
      }),
      ...points
        .filter((point) => !single.some(({ at }) => at === point))
        .flatMap((point) => addingLabel(labels, point, letters ? sliceSpan(letters.xml, letters) : "", "b")),
    ];
    if (patches.length === 0) return [];
    const text = patchXml(labels.xml, patches, spanOf(labels));
    return own ? replacing(own, text) : adding(node, text, AFTER_LABELS);
  });
}

/** Patches that move the labels of columns to their foot. */
export function footPatches(plots: readonly XmlSpanNode[]): SpanPatch[] {
  const labels = plots.flatMap((plot) => (plot.name === "c:barChart" ? plot.descendants("c:dLbls") : []));
  return labels
    .flatMap((group) => [group, ...group.all("c:dLbl")])
    .flatMap((label) => (label.child("c:delete") ? [] : setting(label, "dLblPos", "inBase", AFTER_PLACE)));
}
