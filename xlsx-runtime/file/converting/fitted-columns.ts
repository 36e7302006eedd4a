/** Computes widths for the columns of a file without any, so that their numbers, dates and names can be read. */
import { maxOf } from "../../../shared/index.ts";
import { type FieldNumber, GENERAL, SHORT_DATE } from "./field-numbers.ts";

/** The number of measured rows. A long file would take too long. */
const LOOKED_AT = 1000;
const USUAL_PX = 64;
const MAX_TEXT_PX = 300;
const MARGINS_PX = 8;
/** The maximum length of a number without a format, which is rounded to fit. */
const GENERAL_CHARACTERS = 11;

/** The width in pixels of a digit in the normal font, which is the unit of columns' widths. */
const DIGIT_PX = 7;
/** The width of a letter, which allows for wider substitute fonts. */
const LETTER_PX = 8.2;
const OTHER_LETTERS: readonly (readonly [letters: RegExp, px: number])[] = [
  [/[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6]/g, 15],
  [/[A-Z@%&¥+=<>]/g, 10.5],
  [/[ .,:;'|!()/-]/g, 5.5],
];

function textPx(text: string): number {
  let px = text.length * LETTER_PX;
  for (const [letters, width] of OTHER_LETTERS) px += (text.match(letters)?.length ?? 0) * (width - LETTER_PX);
  return px;
}

/** The maximum length of the short date, whose format depends on the system. */
const ANY_SHORT_DATE = "2026-12-31";

export interface SeenField {
  readonly text: string;
  /**
   * The number of the cell. If a number is too wide, it is displayed as ####, while a text extends over empty cells.
   */
  readonly number: FieldNumber | undefined;
}

function fieldPx({ text, number }: SeenField): number {
  if (number?.pattern === GENERAL) return textPx(text.slice(0, GENERAL_CHARACTERS));
  if (number) return textPx(number.pattern === SHORT_DATE ? ANY_SHORT_DATE : text);
  return Math.min(maxOf(text.slice(0, MAX_TEXT_PX).split("\n").map(textPx), 0), MAX_TEXT_PX);
}

export class FittedColumns {
  readonly #widths: number[] = [];
  #rows = 0;

  get isDone(): boolean {
    return this.#rows === LOOKED_AT;
  }

  addRow(fields: readonly SeenField[]): void {
    this.#rows++;
    // A title above a list is ignored, because its row has no other cells.
    const isTitle = fields.filter(({ text }) => text !== "").length === 1;
    for (const [column, field] of fields.entries()) {
      if (field.text === "" || (isTitle && !field.number)) continue;
      this.#widths[column] = Math.max(this.#widths[column] ?? 0, Math.ceil(fieldPx(field)) + MARGINS_PX);
    }
  }

  /** The widths in the file's unit. Columns that don't need more than the default width are left out. */
  *widths(): Generator<[column: number, width: number]> {
    for (const [column, px = 0] of this.#widths.entries())
      if (px > USUAL_PX) yield [column, Number((px / DIGIT_PX).toFixed(2))];
  }
}
