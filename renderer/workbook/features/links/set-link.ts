/**
 * Sets the links of cells. The grid itself has no links, so they are stored in the journal, and the cell gets the
 * format of a link.
 */
import { CustomRangeType, type ICellData, type IDocumentData, IUndoRedoService, type Nullable } from "@univerjs/core";
import { SetRangeValuesCommand } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../../shared/index.ts";
import { type CellPosition, cellArea, parseCell, type WorkbookOperationOf } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, targetOf } from "../../grid/index.ts";
import {
  acrossSaves,
  attachUndoHook,
  cellKey,
  type JournalChange,
  normalizeLinkTarget,
  styleEditToGridStyle,
} from "../../journal/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";
import { linkOfCell } from "./cell-link.ts";

export const LINK_LOOK = { fontColor: "#0563C1", underline: true, underlineStyle: "single" } as const;
const PLAIN_LOOK = { fontColor: null, underline: false } as const;

/**
 * Removes links from a rich text. Pasted texts may have them, and they would reappear with the next change of the text.
 */
export function withoutLinks(text: Nullable<IDocumentData>): Pick<ICellData, "p"> {
  const ranges = text?.body?.customRanges;
  if (!text?.body || !ranges?.some(({ rangeType }) => rangeType === CustomRangeType.HYPERLINK)) return {};
  const customRanges = ranges.filter(({ rangeType }) => rangeType !== CustomRangeType.HYPERLINK);
  return { p: { ...text, body: { ...text.body, customRanges } } };
}

/** The change of a link, to be made by the caller. Null removes the link. */
export function linkChange(
  lazy: LazyWorkbook,
  sheetId: string,
  row: number,
  column: number,
  target: string | null,
): JournalChange {
  const { editJournal } = lazy;
  const key = cellKey(row, column);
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

/**
 * Sets the link of a cell together with its format, as one undo step. `target` comes from `normalizeLinkTarget`; null
 * removes the link.
 */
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
  const notifying = (act: () => void) => () => {
    act();
    onChange();
  };
  notifying(redo)();
  attachUndoHook(runtime, { ...change, undo: notifying(undo), redo: notifying(redo) }, top);
}

/** Applies a link operation of an agent's plan. */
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
