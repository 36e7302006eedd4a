/** Builds the small elements that all chart parts have in common. */

import { escapeXmlText, type XmlAttributes, xmlTag } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE } from "../../../../shared/index.ts";
import type { ChartTextLook } from "../../model/index.ts";
import { slotsXml, solidFillXml } from "../../patch/index.ts";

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
  return textPropertiesXml(`<a:defRPr${sz}>${style}</a:defRPr>`);
}

function textPropertiesXml(defaults: string): string {
  const paragraph = `<a:p><a:pPr>${defaults}</a:pPr><a:endParaRPr lang="en-US"/></a:p>`;
  return chartTag("txPr", "<a:bodyPr/><a:lstStyle/>", paragraph);
}

/** The text properties of a text with its own look. Empty if it has none. */
export function textLookXml(look: ChartTextLook | undefined): string {
  const defaults = lookDefaultsXml(look);
  return defaults && textPropertiesXml(defaults);
}

function lookDefaultsXml({ sizePt, bold, italic, color, font, eaFont }: ChartTextLook = {}): string {
  const switched = (isOn: boolean | undefined) => (isOn === undefined ? undefined : Number(isOn));
  const attributes = { sz: sizePt ? Math.round(sizePt * 100) : undefined, b: switched(bold), i: switched(italic) };
  const style = (color ? solidFillXml(color) : "") + slotsXml({ latin: font, ea: eaFont });
  const isPlain = !style && Object.values(attributes).every((value) => value === undefined);
  return isPlain ? "" : xmlTag("a:defRPr", attributes, style);
}

/** The title of a chart or an axis. Empty without a text. */
export function titleXml(text: string | undefined, vertical = false, look?: ChartTextLook): string {
  return text ? chartTag("title", richTextXml(text, vertical, look), settingsXml({ overlay: 0 })) : "";
}

export function richTextXml(text: string, vertical: boolean, look?: ChartTextLook): string {
  const body = xmlTag("a:bodyPr", vertical ? { rot: -90 * ANGLE_UNITS_PER_DEGREE, vert: "horz" } : {});
  const defaults = lookDefaultsXml(look);
  const properties = defaults && `<a:pPr>${defaults}</a:pPr>`;
  const rich = chartTag("rich", body, `<a:lstStyle/><a:p>${properties}<a:r>${textTag("a:t", text)}</a:r></a:p>`);
  return chartTag("tx", rich);
}

export interface AxisLayout {
  readonly id: string | number;
  /** The axis that this one crosses. */
  readonly crossing: string | number;
  readonly side: "b" | "l" | "r";
  readonly hidden?: boolean;
  readonly min?: number;
  readonly max?: number;
  readonly reversed?: boolean;
  readonly logBase?: number;
  readonly gridlines?: boolean;
  /** The XML of the gridlines' `c:spPr`. */
  readonly gridlineXml?: string;
  /** The XML of the axis's `c:title` and `c:numFmt`. */
  readonly captionXml?: string;
  /** The XML of the axis's `c:spPr` and `c:txPr`. */
  readonly lookXml?: string;
  /** The position on the other axis: at an end, or at a value. */
  readonly crosses?: "min" | "max" | number;
  /** The XML of the steps and the display unit of a value axis. */
  readonly stepXml?: string;
  /** Whether the labels are at the edge of the plot, away from bars below zero. */
  readonly labelsAtEdge?: boolean;
}

/** The children of an axis element, in the order of the schema. */
export function axisChildren(axis: AxisLayout): string[] {
  return [
    settingsXml({ axId: axis.id }),
    chartTag(
      "scaling",
      settingsXml({
        logBase: axis.logBase,
        orientation: axis.reversed ? "maxMin" : "minMax",
        max: axis.max,
        min: axis.min,
      }),
    ),
    settingsXml({ delete: axis.hidden ? 1 : 0 }),
    settingsXml({ axPos: axis.side }),
    axis.gridlines ? chartTag("majorGridlines", axis.gridlineXml ?? "") : "",
    axis.captionXml ?? "",
    // Without these, other programs draw tick marks across the axis.
    settingsXml({ majorTickMark: "none", minorTickMark: "none" }),
    settingsXml({ tickLblPos: axis.labelsAtEdge ? "low" : undefined }),
    axis.lookXml ?? "",
    settingsXml({ crossAx: axis.crossing, [typeof axis.crosses === "number" ? "crossesAt" : "crosses"]: axis.crosses }),
    axis.stepXml ?? "",
  ].filter(Boolean);
}
