/**
 * Reads the colours of a diagram's texts and nodes from its colour and style definitions. Colour modifiers are not
 * applied.
 */

import { DEFAULT_ACCENT, mixColors, resolveColor } from "../../../ooxml/drawing/portable.ts";
import { escapeXmlAttr, parseXml, tryParseXml, type XmlElement } from "../../../ooxml/index.ts";
import { compact } from "../../../shared/index.ts";
import type { SlideParseContext } from "../model/index.ts";
import { dataModelOf, pointsOf } from "./data-model.ts";

/** The colours for the nodes in turn. There is at least one. */
export type CycleColors = readonly [string, ...string[]];

/** The text colours by the `modelId` of presentation points, which the drawn shapes have as well. */
export function diagramTextColors(
  dataXml: string | undefined,
  colorsXml: string | undefined,
  ctx: SlideParseContext,
): Map<string, string> {
  const byLabel = new Map<string | undefined, string>();
  for (const label of styleLabels(colorsXml)) {
    const [first] = colorsIn(label.child("dgm:txFillClrLst"));
    const color = first && plainColor(first, ctx);
    if (color) byLabel.set(label.attr("name"), color);
  }

  const byPoint = new Map<string, string>();
  if (byLabel.size === 0 || !dataXml) return byPoint;
  for (const point of pointsOf(dataModelOf(dataXml))) {
    const id = point.attr("modelId");
    const color = byLabel.get(point.child("dgm:prSet")?.attr("presStyleLbl"));
    if (id && color && point.attr("type") === "pres") byPoint.set(id, color);
  }
  return byPoint;
}

/** The fills that a diagram's nodes take in turn. */
export function diagramCycleColors(colorsXml: string | undefined, ctx: SlideParseContext): CycleColors {
  const labels = styleLabels(colorsXml);
  const named = (name: string) => labels.find((label) => label.attr("name") === name);
  const [first, ...others] = colorsIn((named("node1") ?? named("node0"))?.child("dgm:fillClrLst"))
    .filter((color) => color.children.length === 0)
    .flatMap((color) => plainColor(color, ctx) ?? []);
  return [first ?? schemeColor("accent1", ctx) ?? DEFAULT_ACCENT, ...others];
}

/** The theme's fill, line and effects for nodes. */
export interface NodeStyle {
  readonly fillIdx: number;
  readonly lineIdx: number;
  readonly effectIdx: number;
  readonly textColor?: string;
}

export function diagramNodeStyle(styleXml: string | undefined, ctx: SlideParseContext): NodeStyle | undefined {
  const style = styleLabels(styleXml)
    .find((label) => label.attr("name") === "node1")
    ?.child("dgm:style");
  if (!style) return undefined;
  const idx = (name: string) => style.child(name)?.int("idx") ?? 0;
  return compact({
    fillIdx: idx("a:fillRef"),
    lineIdx: idx("a:lnRef"),
    effectIdx: idx("a:effectRef"),
    textColor: resolveColor(style.child("a:fontRef"), ctx),
  });
}

/** The style labels of a definition, which are identified by their names. */
function styleLabels(definitionXml: string | undefined): XmlElement[] {
  const labels = tryParseXml(definitionXml ?? "")?.children.flatMap((root) => root.all("dgm:styleLbl")) ?? [];
  return labels.filter((label) => label.attr("name") && label.attrs().length === 1);
}

function colorsIn(list: XmlElement | undefined): XmlElement[] {
  return list?.children.filter(({ name }) => name === "a:schemeClr" || name === "a:srgbClr") ?? [];
}

function plainColor(color: XmlElement, ctx: SlideParseContext): string | undefined {
  const value = color.attr("val");
  if (!value) return undefined;
  return color.name === "a:srgbClr" ? `#${value.toUpperCase()}` : schemeColor(value, ctx);
}

function schemeColor(name: string, ctx: SlideParseContext): string | undefined {
  return resolveColor(parseXml(`<a:schemeClr val="${escapeXmlAttr(name)}"/>`), ctx);
}

/** Mixes a colour with white. A weight of 1 keeps it, and 0 gives white. */
export function dgmTint(hex: string, weight: number): string {
  return mixColors(hex, weight, "#FFFFFF");
}
