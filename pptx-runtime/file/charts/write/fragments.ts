/** Builds the small elements that all chart parts have in common. */

import { escapeXmlText, type XmlAttributes, xmlTag } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE } from "../../../../shared/index.ts";

/** Elements with a single `val` each, in the given order. Undefined ones are left out. */
export function settingsXml(settings: XmlAttributes): string {
  return Object.entries(settings)
    .map(([name, val]) => (val === undefined ? "" : xmlTag(`c:${name}`, { val })))
    .join("");
}

export function chartTag(name: string, ...content: string[]): string {
  return xmlTag(`c:${name}`, {}, content.join(""));
}

export function textTag(name: string, text: string): string {
  return `<${name}>${escapeXmlText(text)}</${name}>`;
}

export function numFmtXml(formatCode: string | undefined): string {
  return formatCode ? xmlTag("c:numFmt", { formatCode, sourceLinked: 0 }) : "";
}

/** The default text properties. `style` has the children of a run's properties, and `size` is in points. */
export function textDefaultsXml(style: string, size?: number): string {
  const sz = size === undefined ? "" : ` sz="${Math.round(size * 100)}"`;
  const paragraph = `<a:p><a:pPr><a:defRPr${sz}>${style}</a:defRPr></a:pPr><a:endParaRPr lang="en-US"/></a:p>`;
  return chartTag("txPr", "<a:bodyPr/><a:lstStyle/>", paragraph);
}

/** The title of a chart or an axis. Empty without a text. */
export function titleXml(text: string | undefined, vertical = false): string {
  if (!text) return "";
  const body = xmlTag("a:bodyPr", vertical ? { rot: -90 * ANGLE_UNITS_PER_DEGREE, vert: "horz" } : {});
  const rich = chartTag("rich", body, `<a:lstStyle/><a:p><a:r>${textTag("a:t", text)}</a:r></a:p>`);
  return chartTag("title", chartTag("tx", rich), settingsXml({ overlay: 0 }));
}

export interface AxisLayout {
  readonly id: string | number;
  /** The axis that this one crosses. */
  readonly crossing: string | number;
  readonly side: "b" | "l" | "r";
  readonly hidden?: boolean;
  readonly min?: number;
  readonly max?: number;
  readonly gridlines?: boolean;
  /** The XML of the axis's `c:title` and `c:numFmt`. */
  readonly captionXml?: string;
  readonly crosses?: "max";
  /** Whether the labels are at the edge of the plot, away from bars below zero. */
  readonly labelsAtEdge?: boolean;
}

/** The children of an axis element, in the order of the schema. */
export function axisChildren(axis: AxisLayout): string[] {
  return [
    settingsXml({ axId: axis.id }),
    chartTag("scaling", settingsXml({ orientation: "minMax", max: axis.max, min: axis.min })),
    settingsXml({ delete: axis.hidden ? 1 : 0 }),
    settingsXml({ axPos: axis.side }),
    axis.gridlines ? chartTag("majorGridlines") : "",
    axis.captionXml ?? "",
    // Without these, other programs draw tick marks across the axis.
    settingsXml({ majorTickMark: "none", minorTickMark: "none" }),
    settingsXml({ tickLblPos: axis.labelsAtEdge ? "low" : undefined }),
    settingsXml({ crossAx: axis.crossing, crosses: axis.crosses }),
  ].filter(Boolean);
}
