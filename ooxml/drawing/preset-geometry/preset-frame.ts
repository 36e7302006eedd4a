import { ANGLE_UNITS_PER_DEGREE, clamp, RADIANS_PER_DEGREE } from "../../../shared/index.ts";

/** The adjust values of a preset geometry by guide name. */
export type AdjustValues = Record<string, number>;

export type Point = readonly [x: number, y: number];

/** Adjust values state fractions in 100000ths. */
export const ADJUST_UNITS = 100000;

/** The box in which a preset is drawn, under the format's own guide names, with readers of its adjust values. */
export interface PresetFrame {
  readonly w: number;
  readonly h: number;
  /** The shorter side. */
  readonly ss: number;
  /** Horizontal centre. */
  readonly hc: number;
  /** Vertical centre. */
  readonly vc: number;
  /** The value in the file's units. */
  raw(name: string, fallback: number): number;
  /** A fraction from 0 to 1. */
  frac(name: string, fallback: number): number;
  /** A fraction from 0 upward. */
  fracU(name: string, fallback: number): number;
  /** A fraction from 0 to `most`. */
  pin(name: string, fallback: number, most: number): number;
  /** A signed fraction from -2 to 2, for points that may lie outside the box. */
  adjRaw(name: string, fallback: number): number;
  /** Degrees. */
  ang(name: string, fallback: number): number;
}

export function presetFrame(w: number, h: number, adjust?: AdjustValues): PresetFrame {
  const raw = (name: string, fallback: number) => adjust?.[name] ?? fallback;
  return {
    w,
    h,
    ss: Math.min(w, h),
    hc: w / 2,
    vc: h / 2,
    raw,
    frac: (name, fallback) => clamp(raw(name, fallback) / ADJUST_UNITS, 0, 1),
    fracU: (name, fallback) => Math.max(raw(name, fallback) / ADJUST_UNITS, 0),
    pin: (name, fallback, most) => clamp(raw(name, fallback) / ADJUST_UNITS, 0, most),
    adjRaw: (name, fallback) => clamp(raw(name, fallback) / ADJUST_UNITS, -2, 2),
    ang: (name, fallback) => raw(name, fallback) / ANGLE_UNITS_PER_DEGREE,
  };
}

/**
 * The frame with its axes exchanged. A vertical shape is drawn in it as the horizontal one, and the other way round.
 * The x and y of its points then have to be exchanged, too.
 */
export function transposedFrame(frame: PresetFrame): PresetFrame {
  return { ...frame, w: frame.h, h: frame.w, hc: frame.vc, vc: frame.hc };
}

/** A short name within this folder, whose formulas are full of angles. */
export const D2R = RADIANS_PER_DEGREE;

/** The point at a parametric angle: 0° is the right end, 90° the bottom. */
export function ellipsePoint(cx: number, cy: number, rx: number, ry: number, deg: number): Point {
  return [cx + rx * Math.cos(deg * D2R), cy + ry * Math.sin(deg * D2R)];
}
