import type { CellFont, CellStyle } from "./style.ts";

/** Rows and columns count from 1, and both ends belong to it. */
export interface CellRange {
  startRow: number;
  startCol: number;
  endRow: number;
  endCol: number;
}

export interface RichTextRun {
  readonly text: string;
  readonly font?: CellFont;
}

export interface CellError {
  /** "#N/A", "#VALUE!"… */
  readonly error: string;
}

export type CellValue = number | string | boolean | Date | CellError | null;

export interface CellComment {
  readonly author?: string;
  readonly text: string;
  readonly richText?: readonly RichTextRun[];
  /** Shown without the pointer over its cell. */
  readonly visible?: boolean;
}

export interface CellHyperlink {
  /** An address, for a link that leads out of the workbook. */
  readonly target?: string;
  /** A place in the workbook, or in the document at `target`. */
  readonly location?: string;
  readonly tooltip?: string;
  readonly display?: string;
}

/** Formulas are without their "=". The value of a cell with one is its last result. */
export interface Cell {
  value?: CellValue;
  formula?: string;
  arrayFormula?: string;
  /** The cells that the array formula fills, where they are more than its own. */
  arrayRef?: string;
  richText?: readonly RichTextRun[];
  style?: CellStyle;
  comment?: CellComment;
  hyperlink?: CellHyperlink;
  /** Cells of one number share a formula, which the first of them has, with the range of all. */
  _sharedIdx?: number;
  _sharedRef?: string;
}
