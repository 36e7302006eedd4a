/** Reads the formats of cells. Cells refer to them by their indexes. */
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { BorderSide, CellAlignment, CellBorder, CellFill, CellFont, CellStyle } from "../../../book/index.ts";
import type { Colors } from "./colors.ts";
import type { Fields } from "./records.ts";

const BORDER_STYLES =
  " thin medium dashed dotted thick double hair mediumDashed dashDot mediumDashDot dashDotDot mediumDashDotDot slantDashDot".split(
    " ",
  );
const PATTERNS =
  "none solid mediumGray darkGray lightGray darkHorizontal darkVertical darkDown darkUp darkGrid darkTrellis lightHorizontal lightVertical lightDown lightUp lightGrid lightTrellis gray125 gray0625".split(
    " ",
  );
const HORIZONTAL = [undefined, "left", "center", "right", "fill", "justify", "centerContinuous", "distributed"];
const VERTICAL = ["top", "center", undefined, "justify", "distributed"];

const bits = (value: number, from: number, count: number) => (value >>> from) & ((1 << count) - 1);
const when = (flag: number) => flag !== 0 || undefined;

export function fillOf(pattern: number, fore: number, back: number, colors: Colors): CellFill | undefined {
  if (pattern === 0) return undefined;
  const name = PATTERNS[pattern] ?? "solid";
  // A solid fill has the first colour, and other patterns are drawn on the second one.
  const fgColor = name === "solid" ? colors.orSystem(fore) : colors.at(fore);
  return compact({ type: "pattern" as const, pattern: name, fgColor, bgColor: colors.at(back) });
}

export function sideOf(style: number, color: number, colors: Colors): BorderSide | undefined {
  const name = BORDER_STYLES[style];
  return name ? compact({ style: name, color: colors.at(color) }) : undefined;
}

function readAlignment(record: Fields): CellAlignment | undefined {
  const [place, rotation, more] = [record.u8(), record.u8(), record.u8()];
  return unlessEmpty({
    horizontal: HORIZONTAL[bits(place, 0, 3)],
    vertical: VERTICAL[bits(place, 4, 3)],
    wrapText: when(place & 0x08),
    shrinkToFit: when(more & 0x10),
    textRotation: rotation || undefined,
    indent: bits(more, 0, 4) || undefined,
    readingOrder: bits(more, 6, 2) || undefined,
  });
}

export interface Formats {
  readonly colors: Colors;
  readonly fontAt: (index: number) => CellFont | undefined;
  readonly numberFormatAt: (id: number) => string | number;
}

export function readCellFormat(record: Fields, { colors, fontAt, numberFormatAt }: Formats): CellStyle {
  const [font, numberFormat, flags] = [record.u16(), record.u16(), record.u16()];
  const alignment = readAlignment(record);
  const sides = record.skip(1).u32();
  const rest = record.u32();
  const ground = record.u16();
  const border: CellBorder | undefined = unlessEmpty({
    left: sideOf(bits(sides, 0, 4), bits(sides, 16, 7), colors),
    right: sideOf(bits(sides, 4, 4), bits(sides, 23, 7), colors),
    top: sideOf(bits(sides, 8, 4), bits(rest, 0, 7), colors),
    bottom: sideOf(bits(sides, 12, 4), bits(rest, 7, 7), colors),
    diagonal: sideOf(bits(rest, 21, 4), bits(rest, 14, 7), colors),
    diagonalDown: when(bits(sides, 30, 1)),
    diagonalUp: when(bits(sides, 31, 1)),
  });
  return compact({
    font: fontAt(font),
    numberFormat: numberFormatAt(numberFormat) || undefined,
    alignment,
    border,
    fill: fillOf(bits(rest, 26, 6), bits(ground, 0, 7), bits(ground, 7, 7), colors),
    locked: flags & 0x01 ? undefined : false,
    hidden: when(flags & 0x02),
  });
}

/** Newer programs also store the exact colours. The older records only have similar ones. */
export function withExactColors(style: CellStyle, record: Fields, colors: Colors): CellStyle {
  let { font, border = {} } = style;
  const count = record.skip(2).u16();
  const fill: { fgColor?: string; bgColor?: string } = {};
  for (let read = 0; read < count; read++) {
    const [kind, size] = [record.u16(), record.u16()];
    const end = record.offset + size - 4;
    const color = kind >= 0x04 && kind <= 0x0d && kind !== 0x06 ? colors.readFull(record) : undefined;
    const side = ({ 7: "top", 8: "bottom", 9: "left", 10: "right", 11: "diagonal" } as const)[kind];
    if (color && kind === 0x04) fill.fgColor = color;
    else if (color && kind === 0x05) fill.bgColor = color;
    else if (color && kind === 0x0d) font = { ...font, color };
    else if (color && side && border[side]) border = { ...border, [side]: { ...border[side], color } };
    record.offset = end;
  }
  return compact({
    ...style,
    font,
    border: unlessEmpty(border),
    fill: style.fill?.type === "pattern" ? { ...style.fill, ...fill } : style.fill,
  });
}
