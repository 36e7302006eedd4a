/** Reads colour scales, data bars and icon sets, which newer programs store in additional records. */
import { rgbToHex } from "../../../../ooxml/drawing/portable.ts";
import { compact } from "../../../../shared/index.ts";
import type { ConditionalRule, Threshold } from "../../../book/index.ts";
import { tinted } from "../../reading/formats/colors.ts";
import type { Colors } from "./colors.ts";
import { type FormulaBase, formulaText } from "./formulas.ts";
import type { Globals } from "./globals.ts";
import type { Fields } from "./records.ts";

const THRESHOLDS = [undefined, "num", "min", "max", "percent", "percentile", undefined, "formula"];
const ICON_SETS =
  "3Arrows 3ArrowsGray 3Flags 3TrafficLights1 3TrafficLights2 3Signs 3Symbols 3Symbols2 4Arrows 4ArrowsGray 4RedToBlack 4Rating 4TrafficLights 5Arrows 5ArrowsGray 5Rating 5Quarters".split(
    " ",
  );
const [SCALE, BAR, ICONS] = [3, 4, 6];

function readThreshold(record: Fields, globals: Globals, base: FormulaBase | undefined): Threshold {
  const type = THRESHOLDS[record.u8()];
  const size = record.u16();
  const formula = size > 0 ? formulaText(record.take(size), globals, base) : undefined;
  const number = size === 0 && type !== "min" && type !== "max" ? String(record.f64()) : undefined;
  if (!type) throw new RangeError("A rule has a kind of point that doesn't exist.");
  return compact({ type, val: formula ?? number });
}

/** Reads a colour, which has larger fields here than in cell formats. */
function readColor(record: Fields, colors: Colors): string {
  const [kind, value, tint] = [record.u32(), record.u32(), record.f64()];
  const color =
    kind === 1
      ? colors.orSystem(value)
      : kind === 2
        ? rgbToHex(value & 0xff, (value >>> 8) & 0xff, (value >>> 16) & 0xff)
        : colors.theme[value];
  if (!color) throw new RangeError("A rule has no colour.");
  return tinted(color, tint);
}

/** Rules that only have formulas are also stored in the older format, and are read there. */
export function readNewerRule(
  record: Fields,
  globals: Globals,
  base: FormulaBase | undefined,
): ConditionalRule | undefined {
  const kind = record.u8();
  const [size1, size2] = [record.skip(1).u16(), record.u16()];
  record.skip(record.u32() || 2).skip(size1 + size2);
  record.skip(record.u16());
  const stopIfTrue = (record.u8() & 2) !== 0 || undefined;
  const parameters = record.skip(4).u8();
  record.skip(parameters + 3);
  if (kind === SCALE) {
    const count = record.u8();
    record.skip(2);
    const points = Array.from({ length: count }, () => {
      const threshold = readThreshold(record, globals, base);
      record.skip(8);
      return threshold;
    });
    const colorScale = points.map((point) => ({ ...point, color: readColor(record.skip(8), globals.colors) }));
    return compact({ type: "colorScale", stopIfTrue, colorScale });
  }
  if (kind === BAR) {
    const showValue = (record.u8() & 2) !== 0 ? undefined : false;
    const color = readColor(record.skip(2), globals.colors);
    const ends = [readThreshold(record, globals, base), readThreshold(record, globals, base)];
    return compact({ type: "dataBar", stopIfTrue, dataBar: compact({ color, showValue, ends }) });
  }
  if (kind !== ICONS) return undefined;
  const [count, set, flags] = [record.u8(), record.u8(), record.u8()];
  const thresholds = Array.from({ length: count }, () => {
    const threshold = readThreshold(record, globals, base);
    record.skip(5);
    return threshold;
  });
  const [showValue, reverse] = [flags & 1 ? false : undefined, (flags & 4) !== 0 || undefined];
  const name = ICON_SETS[set];
  return name
    ? compact({ type: "iconSet", stopIfTrue, iconSet: compact({ name, showValue, reverse, thresholds }) })
    : undefined;
}
