/** A cell's link. The grid keeps none, so the journal does, and the cell shows by its look that it has one. */
import { CustomRangeType, type ICellData, type IDocumentData, IUndoRedoService, type Nullable } from "@univerjs/core";
import { SetRangeValuesCommand } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../../shared/index.ts";
import { type CellPosition, cellArea, parseCell, type WorkbookOperationOf } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, targetOf } from "../../grid/index.ts";
import {
  acrossSaves,
  attachUndoHook,
  cellKeyOf,
  type JournalChange,
  normalizeLinkTarget,
  styleEditToGridStyle,
} from "../../journal/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";
import { linkOfCell } from "./cell-link.ts";

export const LINK_LOOK = { fontColor: "#0563C1", underline: true, underlineStyle: "single" } as const;
const PLAIN_LOOK = { fontColor: null, underline: false } as const;

/** Text that was pasted brings its link along, which would come back with the text's next change. */
export function withoutLinks(text: Nullable<IDocumentData>): Pick<ICellData, "p"> {
  const ranges = text?.body?.customRanges;
  if (!text?.body || !ranges?.some(({ rangeType }) => rangeType === CustomRangeType.HYPERLINK)) return {};
  const customRanges = ranges.filter(({ rangeType }) => rangeType !== CustomRangeType.HYPERLINK);
  return { p: { ...text, body: { ...text.body, customRanges } } };
}

/** Not made yet. Null is for no link. */
export function linkChange(
  lazy: LazyWorkbook,
  sheetId: string,
  row: number,
  column: number,
  target: string | null,
): JournalChange {
  const { editJournal } = lazy;
  const key = cellKeyOf(row, column);
  const before = editJournal.hyperlinks.get(sheetId)?.get(key);
  const shown = linkOfCell(lazy, sheetId, row, column);
  const put = (link: string | null | undefined) => () => {
    const links = getOrCreate(editJournal.hyperlinks, sheetId, () => new Map());
    if (link === undefined) links.delete(key);
    else links.set(key, link);
  };
  const redo = put(target);
  return acrossSaves(editJournal, { undo: put(before), redo }, { undo: put(shown), redo });
}

/** `target` is one that `normalizeLinkTarget` gave; null takes the link away. One undo takes back link and look. */
export function setCellLink(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  sheet: FWorksheet,
  { row, column }: CellPosition,
  target: string | null,
  onChange: () => void,
): void {
  const top = runtime.univer.__getInjector().get(IUndoRedoService).pitchTopUndoElement();
  const s = styleEditToGridStyle(target === null ? PLAIN_LOOK : LINK_LOOK);
  const cell = { s, ...withoutLinks(sheet.getSheet().getCellRaw(row, column)?.p) };
  const range = cellArea(row, column);
  const place = { ...targetOf(sheet), range, value: { [row]: { [column]: cell } } };
  if (!runtime.api.syncExecuteCommand(SetRangeValuesCommand.id, place))
    throw new Error(`The grid refused the change (${SetRangeValuesCommand.id}).`);
  const { undo, redo, ...change } = linkChange(lazy, sheet.getSheetId(), row, column, target);
  const told = (act: () => void) => () => {
    act();
    onChange();
  };
  told(redo)();
  attachUndoHook(runtime, { ...change, undo: told(undo), redo: told(redo) }, top);
}

/** As agents ask for it. */
export function applyHyperlinkOp(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  sheet: FWorksheet,
  { address, target }: WorkbookOperationOf<"set_hyperlink">,
  onChange: () => void,
): void {
  const cell = parseCell(address);
  if (!cell) throw new Error(`Cannot parse cell address: ${address}`);
  const link = target === null ? null : normalizeLinkTarget(target);
  if (link === undefined)
    throw new Error("set_hyperlink target must be a URL (https://…) or a sheet reference like Sheet1!A1.");
  setCellLink(runtime, lazy, sheet, cell, link, onChange);
}
