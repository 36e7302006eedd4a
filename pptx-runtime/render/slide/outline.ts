/** The outline of a shape, and the same outline as the clip of a picture. */
import {
  connectorBezier,
  connectorPoints,
  isConnectorPreset,
  pathGeometry,
  presetOutline,
} from "../../../ooxml/drawing/portable.ts";
import { compact, EMU_PER_PT, isOneOf } from "../../../shared/index.ts";
import type { ArrowEndModel, PictureElement, ShapeElement, StrokeModel } from "../../file/index.ts";
import {
  emuToPx,
  type RenderArrowEnd,
  type RenderBox,
  type RenderClip,
  type RenderLine,
  type ShapeGeometry,
} from "../tree/index.ts";

const ARROW_TYPES: readonly RenderArrowEnd["type"][] = ["triangle", "stealth", "diamond", "oval", "arrow"];
/** The sizes of arrowheads in line widths. */
const ARROW_SIZES = { sm: 2, med: 3, lg: 5 };
const MIN_ARROW_PX = 4;
/** The minimum line width for the size of arrowheads. */
const MIN_ARROW_LINE_EMU = 2 * EMU_PER_PT;

export function shapeGeometry(shape: ShapeElement, box: RenderBox, scale: number): ShapeGeometry {
  const { customGeometry, presetGeometry: preset, adjust, stroke } = shape;
  if (!customGeometry && preset && isConnectorPreset(preset)) {
    return { line: connectorLine(preset, shape, box, scale) };
  }
  const outline = customGeometry
    ? pathGeometry(customGeometry, (d) => scaleUnitPath(d, box))
    : presetOutline(preset, box, adjust);
  const { pathData, strokePathData } = outline;
  // Lines inside an outline, such as a cube's edges, have no ends of their own.
  const edge = pathData ? !strokePathData && pathData : strokePathData;
  return edge && !edge.includes("Z") ? { ...outline, ...arrowEnds(stroke, scale) } : outline;
}

export function pictureClip(picture: PictureElement, box: RenderBox): RenderClip | undefined {
  const { customGeometry, presetGeometry: preset, adjust } = picture;
  const custom = customGeometry?.path ?? customGeometry?.fillPath;
  if (custom) return { pathData: scaleUnitPath(custom, box) };
  if (preset === "ellipse") {
    const [rx, ry] = [box.w / 2, box.h / 2];
    return { pathData: `M 0 ${ry} A ${rx} ${ry} 0 1 0 ${box.w} ${ry} A ${rx} ${ry} 0 1 0 0 ${ry} Z` };
  }
  const { cornerRadiusPx, polygonPoints, pathData } = presetOutline(preset, box, adjust);
  if (cornerRadiusPx !== undefined) return { cornerRadiusPx };
  if (polygonPoints) return { polygonPoints };
  return pathData ? { pathData } : undefined;
}

/**
 * Scales a path whose coordinates are from 0 to 1. It only contains commands and pairs of coordinates, so its numbers
 * are x and y in turn.
 */
function scaleUnitPath(d: string, { w, h }: RenderBox): string {
  let count = 0;
  const scaled = (token: string) =>
    token >= "A" ? token : withTwoDecimals(Number.parseFloat(token) * (count++ % 2 === 0 ? w : h));
  return d.split(" ").map(scaled).join(" ");
}

/** The texts "", ".01", … ".99". */
const HUNDREDTHS = Array.from({ length: 100 }, (_, hundredths) => String(hundredths / 100).slice(1));

/**
 * Formats a number with two decimals. A drawing has many thousands of numbers, and integers are formatted several times
 * faster than fractions.
 */
function withTwoDecimals(value: number): string {
  const hundredths = Math.round(value * 100);
  const size = Math.abs(hundredths);
  return `${hundredths < 0 ? "-" : ""}${Math.floor(size / 100)}${HUNDREDTHS[size % 100]}`;
}

function connectorLine(preset: string, { adjust, stroke }: ShapeElement, box: RenderBox, scale: number): RenderLine {
  const points = connectorPoints(preset, box.w, box.h, box.flipH, box.flipV, adjust);
  const bezier = preset.startsWith("curvedConnector") ? connectorBezier(points) : [];
  return compact<RenderLine>({ points, bezier: bezier.length > 0 ? bezier : undefined, ...arrowEnds(stroke, scale) });
}

function arrowEnds(stroke: StrokeModel | undefined, scale: number): Pick<RenderLine, "headEnd" | "tailEnd"> {
  const lineWidthPx = emuToPx(Math.max(stroke?.width ?? 0, MIN_ARROW_LINE_EMU), scale);
  return compact({
    headEnd: stroke?.headEnd && resolveArrowEnd(stroke.headEnd, lineWidthPx),
    tailEnd: stroke?.tailEnd && resolveArrowEnd(stroke.tailEnd, lineWidthPx),
  });
}

/** An arrow's end. Undefined for a type that the format doesn't know, with which the page would refuse the whole deck. */
function resolveArrowEnd(end: ArrowEndModel, lineWidthPx: number): RenderArrowEnd | undefined {
  const { type, w = "med", len = "med" } = end;
  if (!isOneOf(type, ARROW_TYPES)) return undefined;
  return {
    type,
    widthPx: Math.max(lineWidthPx * ARROW_SIZES[w], MIN_ARROW_PX),
    lengthPx: Math.max(lineWidthPx * ARROW_SIZES[len], MIN_ARROW_PX),
  };
}
