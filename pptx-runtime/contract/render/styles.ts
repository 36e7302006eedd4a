/** Fills, outlines and effects of the render tree. */
import { z } from "zod";
import { MIB } from "../../../shared/index.ts";
import {
  boundedString,
  color,
  flag,
  gradientPath,
  imageFillMode,
  lineCompound,
  lineJoin,
  list,
  finiteNumber as number,
  record,
  sides,
} from "../../records/index.ts";

export const numberList = list(number);
export const pathData = boundedString(4 * MIB);
/** The picture's address: a data URL, or another one that replaces it on the way to the page. */
export const pictureAddress = boundedString(96 * MIB);
export const pxRect = { x: number, y: number, w: number, h: number };

const alignment = boundedString(64);

export const gradient = record({ stops: list(record({ pos: number, color }), 1024), angleDeg: number });
export const edge = record({ color, widthPx: number });
export const glow = record({ color, blurPx: number });
export const plainShadow = record({
  color,
  blurPx: number,
  offsetX: number,
  offsetY: number,
  inner: flag.optional(),
});

export const recoloring = record({
  duotone: z.tuple([color, color]),
  lum: record({ bright: number, contrast: number }),
  clrChange: record({ from: color, to: color }),
}).partial();

export const renderFillWireSchemaV1 = z.discriminatedUnion("kind", [
  record({ kind: z.literal("none") }),
  record({ kind: z.literal("solid"), color }),
  record({
    kind: z.literal("gradient"),
    ...gradient.shape,
    radial: flag.optional(),
    path: gradientPath.optional(),
    center: record({ x: number, y: number }).optional(),
  }),
  record({
    kind: z.literal("image"),
    dataUrl: pictureAddress.optional(),
    mode: imageFillMode,
    alpha: number.optional(),
    srcRect: sides.optional(),
    fillRect: sides.optional(),
    ...recoloring.shape,
    tile: record({ scaleX: number, scaleY: number, txPx: number, tyPx: number, algn: alignment }).optional(),
    pile: record({ w: number.optional(), h: number.optional(), algn: alignment }).optional(),
    rotationDeg: number.optional(),
  }),
  record({ kind: z.literal("pattern"), preset: boundedString(128), fg: color, bg: color, cellPx: number }),
]);

export const stroke = record({
  ...edge.shape,
  widthPt: number,
  dash: numberList.optional(),
  dashPreset: boundedString(128).optional(),
  cap: z.enum(["butt", "round", "square"]).optional(),
  join: lineJoin.optional(),
  compound: lineCompound.optional(),
  gradient: gradient.optional(),
});

const shadow = record({
  ...plainShadow.shape,
  distPx: number.optional(),
  dirDeg: number.optional(),
  inner: flag.optional(),
  scaleX: number.optional(),
  scaleY: number.optional(),
  skewXDeg: number.optional(),
  skewYDeg: number.optional(),
  algn: alignment.optional(),
});

export const renderEffects = record({
  stroke,
  shadow,
  glow,
  reflection: record({ blurPx: number, startAlpha: number, endPos: number, distPx: number }),
}).partial();
