/** Fills, outlines and effects in requests of the page. */
import { z } from "zod";
import { between, color, finiteNumber, flag, fraction, list, nonNegative, record, shortText } from "./scalars.ts";

export const gradientStops = list(record({ pos: fraction, color }), 1024);
export const gradientPath = z.enum(["circle", "rect", "shape"]);
export const lineJoin = z.enum(["round", "bevel", "miter"]);
export const lineCompound = z.enum(["sng", "dbl", "thickThin", "thinThick", "tri"]);
export const imageFillMode = z.enum(["stretch", "tile"]);

export const gradientFill = record({
  gradient: record({
    from: color,
    to: color,
    /** The stops, which replace `from` and `to`. */
    stops: gradientStops.optional(),
    angleDeg: finiteNumber.optional(),
    radial: flag.optional(),
    path: gradientPath.optional(),
    center: record({ x: fraction, y: fraction }).optional(),
  }),
});

/** A fill: a colour, "none" or a gradient. */
export const fill = z.union([color, gradientFill]);

export const lineStyle = record({
  /** The name of a preset dash. */
  dash: shortText,
  cap: z.enum(["flat", "rnd", "sq"]),
  join: lineJoin,
  compound: lineCompound,
}).partial();

export const lineWidthPt = between(0, 10_000);
export const plainStroke = record({ color, widthPt: lineWidthPt });

export const strokeStyle = record({
  ...plainStroke.shape,
  ...lineStyle.shape,
  gradient: record({ stops: gradientStops, angleDeg: finiteNumber }).optional(),
});

/** The effects. Lengths are in EMU, and null removes an effect. */
export const effects = record({
  shadow: record({
    color,
    blurRad: nonNegative,
    dist: finiteNumber,
    dirDeg: finiteNumber,
    inner: flag.optional(),
    sx: finiteNumber.optional(),
    sy: finiteNumber.optional(),
    kxDeg: finiteNumber.optional(),
    kyDeg: finiteNumber.optional(),
    algn: shortText.optional(),
  }).nullable(),
  glow: record({ color, radius: nonNegative }).nullable(),
  reflection: record({ blurRad: nonNegative, startA: fraction, endPos: fraction, dist: finiteNumber }).nullable(),
  softEdge: nonNegative.nullable(),
}).partial();

export type Fill = z.infer<typeof fill>;
export type StrokeStyle = z.infer<typeof strokeStyle>;
export type Effects = z.infer<typeof effects>;
