import { compact } from "../../../../shared/index.ts";
import type { CellFont } from "../../../book/index.ts";
import type { Colors } from "./colors.ts";
import type { Fields } from "./records.ts";

const TWIPS_PER_POINT = 20;
const BOLD = 600;
const POSITIONS = [undefined, "superscript", "subscript"];
const UNDERLINES = new Map([
  [1, "single"],
  [2, "double"],
  [0x21, "singleAccounting"],
  [0x22, "doubleAccounting"],
]);

const when = (flag: boolean) => flag || undefined;

export function readFont(record: Fields, colors: Colors): CellFont {
  const [height, flags, color, weight, position] = [
    record.u16(),
    record.u16(),
    record.u16(),
    record.u16(),
    record.u16(),
  ];
  const [underline, family, charset] = [record.u8(), record.u8(), record.u8()];
  return compact({
    name: record.skip(1).shortText(),
    size: height / TWIPS_PER_POINT,
    bold: when(weight >= BOLD),
    italic: when((flags & 0x02) !== 0),
    strike: when((flags & 0x08) !== 0),
    underline: UNDERLINES.get(underline),
    vertAlign: POSITIONS[position],
    family: family || undefined,
    charset: charset || undefined,
    color: colors.at(color),
  });
}

/** The font with an index. The index 4 is never used, so later fonts are one position earlier in the list. */
export function fontAt(fonts: readonly CellFont[], index: number): CellFont | undefined {
  return fonts[index > 4 ? index - 1 : index];
}
