/** The context and helpers that the writers of a sheet's elements share. */
import type { Cell } from "../model/cell.ts";
import type { Worksheet } from "../model/worksheet.ts";
import type { Registries } from "./cells.ts";
import type { Media } from "./media.ts";
import type { PackageParts } from "./package-parts.ts";

export interface Writing extends Registries {
  readonly parts: PackageParts;
  readonly media: Media;
  /** The sheet's place in the workbook, from 0. */
  readonly sheetIndex: number;
  /** The numbers of pictures that are the values of cells, by address. */
  readonly cellImages: ReadonlyMap<string, number>;
}

/** The cells that have something which few have, row by row. */
export function cellsWith<Name extends "hyperlink" | "comment">({ cells }: Worksheet, name: Name) {
  const found: { row: number; col: number; has: NonNullable<Cell[Name]> }[] = [];
  for (const [row, line] of cells) {
    for (const [col, cell] of line) {
      const has = cell[name];
      if (has) found.push({ row, col, has });
    }
  }
  return found.sort((left, right) => left.row - right.row || left.col - right.col);
}

/** An address with a bare space or bracket makes a file that programs want to repair. */
export const addressText = (target: string) => target.replace(/[\s"<>[\]`^{}]/g, encodeURIComponent);
