/** Reads colours, which are stored as indexes or in the form of newer programs. */
import { rgbToHex } from "../../../../ooxml/drawing/portable.ts";
import { DEFAULT_INDEXED, tinted } from "../../reading/formats/colors.ts";
import type { Fields } from "./records.ts";

const FIRST_OWN = 8;
const SYSTEM_TEXT = 64;
const SYSTEM_GROUND = 65;

/** The indexes of the theme's colours. In cells, the light colours come first. */
const THEME = "FFFFFF 000000 EEECE1 1F497D 4F81BD C0504D 9BBB59 8064A2 4BACC6 F79646 0000FF 800080"
  .split(" ")
  .map((hex) => `#${hex}`);

/** Converts a colour whose lowest byte is red. */
const rgbHex = (value: number) => rgbToHex(value & 0xff, (value >> 8) & 0xff, (value >> 16) & 0xff);

export class Colors {
  readonly #indexed = [...DEFAULT_INDEXED];
  /**
   * The colours of the default theme. Empty if the workbook has another one, because its indexed colours are then
   * similar to that.
   */
  theme: readonly string[] = THEME;

  readPalette(record: Fields): void {
    const count = record.u16();
    for (let at = FIRST_OWN; at < FIRST_OWN + count; at++) this.#indexed[at] = rgbHex(record.u32());
  }

  /** The colour with an index. Undefined for colours of the system. */
  at(index: number): string | undefined {
    return index < SYSTEM_TEXT ? this.#indexed[index] : undefined;
  }

  /** The colour with an index. Colours of the system have a default. */
  orSystem(index: number): string | undefined {
    if (index === SYSTEM_TEXT) return "#000000";
    return index === SYSTEM_GROUND ? "#FFFFFF" : this.at(index);
  }

  /** Reads a colour of sixteen bytes. It is an index, an RGB value, or a colour of the theme. */
  readFull(fields: Fields): string | undefined {
    const kind = fields.u16();
    const tint = fields.i16() / 32_767;
    const value = fields.u32();
    fields.skip(8);
    if (kind === 1) return this.at(value);
    if (kind === 2) return tinted(rgbHex(value), tint);
    const base = kind === 3 ? this.theme[value] : undefined;
    return base && tinted(base, tint);
  }
}
