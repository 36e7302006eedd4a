/** Reads the differential formats of conditional formats. */
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { CellFill, CellFont, CellStyle } from "../../../book/index.ts";
import { fillOf, sideOf } from "./cell-formats.ts";
import type { Colors } from "./colors.ts";
import type { Fields } from "./records.ts";

const NAME_SIZE = 64;
const FONT_SIZE = 118;
const ALIGNMENT_SIZE = 8;
const PROTECTION_SIZE = 2;
const BOLD = 600;
const ITALIC = 0x02;
const STRIKE = 0x80;

const has = (flags: number, bit: number) => ((flags >>> bit) & 1) !== 0;

function readFont(record: Fields, colors: Colors): CellFont | undefined {
  const end = record.offset + FONT_SIZE;
  const flags = record.skip(NAME_SIZE + 4).u32();
  const weight = record.u16();
  const underline = record.skip(2).u8();
  const color = record.skip(3).i32();
  const keptFlags = record.skip(4).u32();
  const [, keepsUnderline, keepsWeight] = [record.u32(), record.u32(), record.u32()];
  record.offset = end;
  const changed = flags & ~keptFlags;
  return unlessEmpty({
    bold: !keepsWeight && weight >= BOLD ? true : undefined,
    italic: changed & ITALIC ? true : undefined,
    strike: changed & STRIKE ? true : undefined,
    underline: !keepsUnderline && underline ? (underline === 2 ? "double" : "single") : undefined,
    color: color >= 0 ? colors.at(color) : undefined,
  });
}

function readFill(record: Fields, flags: number, colors: Colors): CellFill | undefined {
  const [pattern, ground] = [record.u16() >>> 10, record.u16()];
  const [fore, back] = [ground & 0x7f, (ground >>> 7) & 0x7f];
  const isPlain = has(flags, 16) || pattern <= 1;
  if (!isPlain) return fillOf(pattern, fore, back, colors);
  // Here, a solid fill has the second colour, unlike in cells.
  const bgColor = has(flags, 18) ? (has(flags, 17) ? undefined : colors.orSystem(fore)) : colors.orSystem(back);
  return bgColor ? { type: "pattern", pattern: "solid", bgColor } : undefined;
}

export function readDifferentialFormat(record: Fields, colors: Colors): CellStyle | undefined {
  const flags = record.u32();
  const more = record.u16();
  if (has(flags, 25)) {
    const hasText = (more & 1) !== 0;
    record.skip(hasText ? record.u16() - 2 : 2);
  }
  const font = has(flags, 26) ? readFont(record, colors) : undefined;
  if (has(flags, 27)) record.skip(ALIGNMENT_SIZE);
  let border: CellStyle["border"];
  if (has(flags, 28)) {
    const [sides, rest] = [record.u32(), record.u32()];
    border = unlessEmpty({
      left: sideOf(sides & 0x0f, (sides >>> 16) & 0x7f, colors),
      right: sideOf((sides >>> 4) & 0x0f, (sides >>> 23) & 0x7f, colors),
      top: sideOf((sides >>> 8) & 0x0f, rest & 0x7f, colors),
      bottom: sideOf((sides >>> 12) & 0x0f, (rest >>> 7) & 0x7f, colors),
    });
  }
  const fill = has(flags, 29) ? readFill(record, flags, colors) : undefined;
  if (has(flags, 30)) record.skip(PROTECTION_SIZE);
  return unlessEmpty(compact({ font, border, fill }));
}
