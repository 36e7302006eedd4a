/** The position of a cell. It counts `a:tr` and `a:tc` elements from 0, including the covered cells of a merge. */
export interface CellAddress {
  row: number;
  col: number;
}

/** A change to the look of a table. Colours are six hexadecimal digits. */
export interface TableStyleEdit {
  /** Replaces the whole `a:tblPr` of the table. `firstRow` and `bandRow` are ignored in this case. */
  tblPrXml?: string;
  firstRow?: boolean;
  bandRow?: boolean;
  /** A colour or "none". Null or an empty text removes the fill, so that the table style's is visible. */
  shadingColor?: string | null;
  textColor?: string;
  bold?: boolean;
  /**
   * Replaces the cells' borders. Null, or a preset without a colour, removes them, so that those of the table style are
   * visible.
   */
  borderPreset?: "all" | "outer" | "none" | null;
  /**
   * The colour of the new borders. Without a preset, it changes that of the existing ones, and null makes these
   * invisible.
   */
  borderColor?: string | null;
  /** The width of the new borders. Without a preset, it changes that of the existing ones. */
  borderWidthEmu?: number | null;
  /** Removes all fills and borders of the cells themselves first. */
  clearDirectFormatting?: boolean;
  /** Removes the colours and weights of all texts first, except for emphasised words. */
  clearOwnTextFormats?: boolean;
  /** The cells to change. An "outer" border is around these. */
  cells?: readonly CellAddress[];
}
