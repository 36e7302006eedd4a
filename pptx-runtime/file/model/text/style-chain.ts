import type { LevelStyle, TextStyleChain } from "../records/inheritance.ts";
import { SPACINGS } from "./paragraph-properties.ts";

/**
 * The defaults of one list level: each field from the first layer that has it. A bullet comes whole from one layer,
 * and so do the two fields of a spacing. The result may be a layer's own record, so it is only to be read.
 */
export function mergeTextStyleChain(chain: TextStyleChain, level: number): Readonly<LevelStyle> | undefined {
  let merged: Readonly<LevelStyle> | undefined;
  for (const layer of chain) {
    const style = layer?.levels[level] ?? layer?.levels[0];
    if (style) merged = merged ? overlay(merged, style) : style;
  }
  return merged;
}

/** Where `upper` has just one field of a spacing, the other must not show through from `lower`. */
function overlay(upper: LevelStyle, lower: LevelStyle): LevelStyle {
  const merged = { ...lower, ...upper };
  for (const { percent, points } of SPACINGS) {
    if (percent in upper && !(points in upper)) delete merged[points];
    if (points in upper && !(percent in upper)) delete merged[percent];
  }
  return merged;
}
