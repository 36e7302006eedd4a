/** Reads the formats of shapes and pictures from their properties in the drawing layer. */
import { compact, EMU_PER_PT } from "../../../../shared/index.ts";
import type { Picture, Shape, WordArt } from "../../../book/index.ts";
import type { Colors } from "./colors.ts";
import type { Corners } from "./grid.ts";
import type { ObjectText } from "./object-records.ts";
import { switchOf } from "./office-art.ts";
import { outlineOf } from "./outlines.ts";
import type { StoredPicture } from "./pictures.ts";
import type { PlacedShape } from "./placed-shapes.ts";
import { curveOf, isDrawnByHand, isLine, presetOf } from "./shape-kinds.ts";

const PROPERTY = {
  rotation: 0x0004,
  cropTop: 0x0100,
  cropBottom: 0x0101,
  cropLeft: 0x0102,
  cropRight: 0x0103,
  artText: 0x00c0,
  artSize: 0x00c3,
  artFont: 0x00c5,
  fillColor: 0x0181,
  fillSwitches: 0x01bf,
  lineColor: 0x01c0,
  lineWidth: 0x01cb,
  lineDash: 0x01ce,
  startArrow: 0x01d0,
  endArrow: 0x01d1,
  lineSwitches: 0x01ff,
  name: 0x0380,
  description: 0x0381,
} as const;
const FIXED_POINT = 65_536;
const DEFAULT_LINE = 9525;
const DASHES = [
  undefined,
  "sysDash",
  "sysDot",
  "sysDashDot",
  "sysDashDotDot",
  "dot",
  "dash",
  "lgDash",
  "dashDot",
  "lgDashDot",
  "lgDashDotDot",
];

function colorOf(value: number | undefined, colors: Colors, otherwise: string): string {
  if (value === undefined) return otherwise;
  const kind = value >>> 24;
  if (kind & 0x08) return colors.orSystem(value & 0xffff) ?? otherwise;
  if (kind & 0x10) return otherwise;
  return `#${[value, value >>> 8, value >>> 16].map((part) => (part & 0xff).toString(16).padStart(2, "0")).join("")}`;
}

export function shapeOf(placed: PlacedShape, corners: Corners, text: ObjectText | undefined, colors: Colors): Shape {
  const { kind, properties, flipH, flipV } = placed;
  const fixed = (id: number) => ((properties.get(id) ?? 0) | 0) / FIXED_POINT;
  const isFilled = !isLine(kind) && switchOf(properties, PROPERTY.fillSwitches, 0x10, true);
  const hasLine = switchOf(properties, PROPERTY.lineSwitches, 0x08, true);
  const fillColor = isFilled ? colorOf(properties.get(PROPERTY.fillColor), colors, "#FFFFFF") : undefined;
  return compact({
    type: presetOf(kind),
    path: isDrawnByHand(kind) ? outlineOf(properties) : undefined,
    ...corners,
    fillColor,
    lineColor: hasLine ? colorOf(properties.get(PROPERTY.lineColor), colors, "#000000") : undefined,
    lineWidth: hasLine ? (properties.get(PROPERTY.lineWidth) ?? DEFAULT_LINE) / EMU_PER_PT : undefined,
    lineDash: DASHES[properties.get(PROPERTY.lineDash) ?? 0],
    startsWithArrow: hasLine && properties.get(PROPERTY.startArrow) ? true : undefined,
    endsWithArrow: hasLine && properties.get(PROPERTY.endArrow) ? true : undefined,
    rotation: fixed(PROPERTY.rotation) || undefined,
    flipH: flipH || undefined,
    flipV: flipV || undefined,
    text: text?.text || undefined,
    font: text && compact({ color: "#000000", ...text.font }),
    horizontal: text?.horizontal,
    vertical: text?.vertical,
  });
}

/** The WordArt text of a shape. Undefined if it has none. */
export function wordArtOf({ kind, properties }: PlacedShape, corners: Corners, colors: Colors): WordArt | undefined {
  const text = properties.text(PROPERTY.artText);
  if (!text) return undefined;
  const hasLine = switchOf(properties, PROPERTY.lineSwitches, 0x08, true);
  const size = ((properties.get(PROPERTY.artSize) ?? 0) | 0) / FIXED_POINT;
  return compact({
    text,
    preset: curveOf(kind),
    ...corners,
    fillColor: colorOf(properties.get(PROPERTY.fillColor), colors, "#FFFFFF"),
    outlineColor: hasLine ? colorOf(properties.get(PROPERTY.lineColor), colors, "#000000") : undefined,
    font: compact({ name: properties.text(PROPERTY.artFont), size: size || undefined }),
  });
}

export function pictureOf({ properties }: PlacedShape, corners: Corners, picture: StoredPicture): Picture {
  const fixed = (id: number) => ((properties.get(id) ?? 0) | 0) / FIXED_POINT;
  const crop = {
    left: fixed(PROPERTY.cropLeft),
    right: fixed(PROPERTY.cropRight),
    top: fixed(PROPERTY.cropTop),
    bottom: fixed(PROPERTY.cropBottom),
  };
  return compact({
    ...picture,
    ...corners,
    name: properties.text(PROPERTY.name),
    altText: properties.text(PROPERTY.description),
    rotation: fixed(PROPERTY.rotation) || undefined,
    crop: Object.values(crop).some((part) => part !== 0) ? crop : undefined,
  });
}
