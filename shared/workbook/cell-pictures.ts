/** Pictures as contents of cells. Formulas refer to them, and the workbook stores each once. */

const NAMED = /DISPIMG\(\s*"([^"]+)"/i;

/** The id with which the bytes of the formula's picture are read. */
export function cellPictureId(formula: string | undefined): string | undefined {
  const name = NAMED.exec(formula ?? "")?.[1];
  return name && `cell-picture-${name}`;
}
