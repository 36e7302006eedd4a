/** Finds the pictures that are the contents of cells. */
import { InterceptorEffectEnum } from "@univerjs/core";
import { INTERCEPTOR_POINT, InterceptCellContentPriority, SheetInterceptorService } from "@univerjs/sheets";
import { cellPictureId, type VisualObject } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, whenSheetsStart } from "../../grid/index.ts";
import { sheetInFile, toCurrentIndex } from "../../journal/index.ts";
import type { LazyWorkbook, ViewContext } from "../../view/index.ts";

export interface CellPicture extends Pick<VisualObject, "id"> {
  readonly row: number;
  readonly column: number;
}

/** Whether the workbook has the picture. A formula that was copied from another workbook has none. */
const hasPicture = ({ file }: LazyWorkbook, id: string) =>
  file.sheets.some(({ cellImages }) => cellImages?.some((picture) => picture.id === id));

/** The current positions of the pictures. They belong to the formulas that refer to them, and move with these. */
export function placeCellPictures(lazy: LazyWorkbook, sheetId: string): CellPicture[] {
  // This check comes first, since there may be millions of changed cells.
  if (!lazy.file.sheets.some(({ cellImages }) => cellImages)) return [];
  const { structuralOps, cells } = lazy.editJournal;
  const ops = structuralOps.get(sheetId) ?? [];
  const edits = cells.get(sheetId);
  const stored = (sheetInFile(lazy, sheetId)?.cellImages ?? []).flatMap(({ id, ...cell }) => {
    const row = toCurrentIndex(ops, "row", cell.row);
    const column = toCurrentIndex(ops, "column", cell.column);
    return row === undefined || column === undefined || edits?.at(row, column)?.hasValue ? [] : [{ id, row, column }];
  });
  const placed = [...(edits?.values() ?? [])].flatMap(({ formula, row, column }) => {
    const id = cellPictureId(formula);
    return id && hasPicture(lazy, id) ? [{ id, row, column }] : [];
  });
  return [...stored, ...placed];
}

/** Hides the text of cells with pictures. It is the name of the picture, and would be visible behind it. */
export function hidePictureNames(runtime: GridRuntime, { lazyWorkbookRef }: ViewContext): void {
  whenSheetsStart(runtime, () => {
    const interceptor = runtime.univer
      .__getInjector()
      .get(SheetInterceptorService)
      .intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
        id: "quorvel-picture-names",
        effect: InterceptorEffectEnum.Value,
        priority: InterceptCellContentPriority.DATA_VALIDATION - 1,
        handler(cell, _position, next) {
          const lazy = lazyWorkbookRef.current;
          const id = typeof cell?.v === "string" && cell.v.startsWith("=") ? cellPictureId(cell.v) : undefined;
          return next(lazy && id && hasPicture(lazy, id) ? { ...cell, v: "" } : cell);
        },
      });
    return () => interceptor.dispose();
  });
}
