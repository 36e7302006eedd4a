/** The limits and the column names of the worksheets behind charts. */

export const MAX_COLUMNS = 16384;
export const MAX_ROWS = 1048576;

const LETTERS = 26;
const CODE_OF_A = 65;

/** The letters of a column counted from 1: "A", "Z", "AA". */
export function worksheetColumn(column: number): string {
  let letters = "";
  for (let rest = column; rest > 0; rest = Math.floor((rest - 1) / LETTERS)) {
    letters = String.fromCharCode(CODE_OF_A + ((rest - 1) % LETTERS)) + letters;
  }
  return letters;
}

/** The inverse of `worksheetColumn`, for letters in either case. */
export function columnNumber(letters: string): number {
  return [...letters.toUpperCase()].reduce((sum, letter) => sum * LETTERS + letter.charCodeAt(0) - CODE_OF_A + 1, 0);
}
