/** Describes the boxes of diagram layouts, and converts them to slide shapes. */

import {
  blackOrWhiteOn,
  type ColorContext,
  contrastRatio,
  luminance,
  resolveColor,
  resolveSchemeColor,
} from "../../../ooxml/drawing/portable.ts";
import { escapeXmlText } from "../../../ooxml/index.ts";
import { EMU_PER_PX, HUNDREDTHS_PER_POINT } from "../../../shared/index.ts";
import type { NodeStyle } from "./colors.ts";
import type { DiagramText, OwnFill } from "./data-model.ts";
import { rgbXml } from "./preview-shape.ts";

/** A rectangle in EMU from the frame's top-left corner. */
export type Rect = readonly [x: number, y: number, width: number, height: number];

/** A colour "#RRGGBB", or the fill of the node itself. */
export type BoxFill = string | OwnFill;

export interface DiagramLine extends DiagramText {
  /** The list level. Zero for a line without a bullet. */
  readonly lvl: number;
  readonly sizePt: number;
  readonly bold?: boolean;
}

/**
 * A box. By default, it is a rectangle without fill or line. Its text is centred and white, or dark on a pale fill of
 * the node. Formats of the text itself have priority.
 */
export interface DiagramBox {
  readonly rect: Rect;
  readonly fill?: BoxFill;
  readonly stroke?: string;
  readonly prst?: string;
  /** Adjust values by guide name. */
  readonly adjust?: Readonly<Record<string, number>>;
  /** The rotation in 60000ths of a degree. */
  readonly rot?: number;
  readonly lines?: readonly DiagramLine[];
  readonly anchor?: "t" | "ctr";
  readonly align?: "l" | "ctr";
  readonly textColor?: string;
  /** The insets above and below the text, in EMU. */
  readonly insets?: readonly [top: number, bottom: number];
  /** The style whose fill comes from the theme, in the box's colour. */
  readonly style?: NodeStyle | undefined;
}

export const DARK_TEXT = "#333333";
/** The minimum luminance on which white text isn't readable. */
const PALE = 0.5;
/** The contrast below which text can't be read. */
const LOST = 2.5;

export const BULLET_MARGIN_EMU = 228600;
const BULLET_INDENT_EMU = -114300;

export function centredAt(x: number, y: number, width: number, height: number): Rect {
  return [x - width / 2, y - height / 2, width, height];
}

/** The XML of a box as a `p:sp`. */
export function dgmSp(box: DiagramBox, ctx: ColorContext): string {
  const line = box.stroke ? `<a:ln w="${EMU_PER_PX}">${fillXml(box.stroke)}</a:ln>` : "";
  const fill = box.style ? "" : fillXml(box.fill);
  const properties = `<p:spPr>${transformXml(box)}${geometryXml(box)}${fill}${line}</p:spPr>`;
  return `<p:sp>${properties}${styleXml(box)}${textXml(box, ctx)}</p:sp>`;
}

function styleXml({ style, fill }: DiagramBox): string {
  if (!style || typeof fill !== "string") return "";
  const { lineIdx, fillIdx, effectIdx } = style;
  return (
    `<p:style><a:lnRef idx="${lineIdx}"><a:schemeClr val="lt1"/></a:lnRef><a:fillRef idx="${fillIdx}">${rgbXml(fill)}</a:fillRef>` +
    `<a:effectRef idx="${effectIdx}">${rgbXml(fill)}</a:effectRef><a:fontRef idx="minor"/></p:style>`
  );
}

function transformXml({ rect, rot }: DiagramBox): string {
  const [x, y, width, height] = rect;
  // If there are very many items, the gaps between them can be larger than the frame.
  const size = (length: number) => Math.max(0, Math.round(length));
  return (
    `<a:xfrm${rot ? ` rot="${rot}"` : ""}><a:off x="${Math.round(x)}" y="${Math.round(y)}"/>` +
    `<a:ext cx="${size(width)}" cy="${size(height)}"/></a:xfrm>`
  );
}

function geometryXml({ prst = "rect", adjust = {} }: DiagramBox): string {
  const guides = Object.entries(adjust)
    .filter(([, value]) => Number.isFinite(value))
    .map(([name, value]) => `<a:gd name="${name}" fmla="val ${Math.round(value)}"/>`);
  return `<a:prstGeom prst="${prst}"><a:avLst>${guides.join("")}</a:avLst></a:prstGeom>`;
}

function fillXml(fill: BoxFill | undefined): string {
  if (fill === undefined) return "<a:noFill/>";
  return typeof fill === "string" ? `<a:solidFill>${rgbXml(fill)}</a:solidFill>` : fill.xml;
}

function automaticTextColor({ fill, style }: DiagramBox, ctx: ColorContext): string {
  if (style?.textColor) return style.textColor;
  const own = typeof fill === "object" ? resolveColor(fill.element, ctx) : undefined;
  return own && (luminance(own) ?? 0) > PALE ? DARK_TEXT : "#FFFFFF";
}

/** The text colour that a layout has chosen, unless it is lost on the node's own fill, or on the page. */
function chosenTextColor({ fill, textColor }: DiagramBox, ctx: ColorContext): string | undefined {
  const own = typeof fill === "object" ? resolveColor(fill.element, ctx) : fill;
  const ground = own ?? resolveSchemeColor("bg1", ctx.theme);
  const isLost = textColor && ground && contrastRatio(textColor, ground) < LOST;
  return isLost ? blackOrWhiteOn(ground) : textColor;
}

function textXml(box: DiagramBox, ctx: ColorContext): string {
  const { lines = [], anchor = "ctr", align = "ctr", insets } = box;
  if (lines.length === 0) return "";
  const textColor = chosenTextColor(box, ctx) ?? automaticTextColor(box, ctx);
  const paragraphs = lines.map(({ runs, lvl, sizePt, bold, rtl }) => {
    const direction = rtl ? `algn="${align === "l" ? "r" : align}" rtl="1"` : `algn="${align}"`;
    const properties =
      lvl > 0
        ? `<a:pPr ${direction} marL="${BULLET_MARGIN_EMU * lvl}" indent="${BULLET_INDENT_EMU}"><a:buChar char="•"/></a:pPr>`
        : `<a:pPr ${direction}><a:buNone/></a:pPr>`;
    const size = Math.round(HUNDREDTHS_PER_POINT * sizePt);
    const pieces = runs.map((run) => {
      const weight = (run.bold ?? bold) ? ' b="1"' : "";
      const style = `<a:rPr sz="${size}"${weight}>${fillXml(run.color ?? textColor)}</a:rPr>`;
      return `<a:r>${style}<a:t>${escapeXmlText(run.text)}</a:t></a:r>`;
    });
    return `<a:p>${properties}${pieces.join("")}</a:p>`;
  });
  const room = insets ? ` tIns="${Math.round(insets[0])}" bIns="${Math.round(insets[1])}"` : "";
  return `<p:txBody><a:bodyPr anchor="${anchor}"${room}/>${paragraphs.join("")}</p:txBody>`;
}
