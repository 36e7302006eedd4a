/** The state of the selection, as the ribbon, the name box and the dialogs need it. */
import { BooleanNumber } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { isSameJson } from "../../../../shared/index.ts";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { effectivePageSetup, hasLinkingFormula, linkOfCell } from "../../features/index.ts";
import { showsHeadings } from "../../grid/index.ts";
import { type PageSetup, type StyleSnapshot, sameStyleSnapshot } from "../../journal/index.ts";
import { isSheetProtected } from "../../protection/index.ts";
import { tableAt } from "../../tables/index.ts";
import { touchesPivot, type ViewContext } from "../../view/index.ts";
import { cellFormat } from "./cell-format.ts";

export interface SelectionState {
  /** True while a workbook is shown. */
  readonly hasWorkbook: boolean;
  /** True when the shown workbook is a file's. */
  readonly hasFile: boolean;
  /** The cell of the selection that is typed into, such as "C7"; empty without one. */
  readonly activeCell: string;
  readonly sheetId: string;
  readonly selectionFormat: StyleSnapshot | null;
  readonly merged: boolean;
  readonly hasNote: boolean;
  /** True when the active cell has a link. */
  readonly hasLink: boolean;
  readonly filtered: boolean;
  readonly frozen: boolean;
  readonly inPivot: boolean;
  /** The name of the table that the active cell is in; empty outside of one. */
  readonly table: string;
  readonly sheetProtected: boolean;
  readonly showsGridlines: boolean;
  readonly showsHeadings: boolean;
  /** True when the sheet has its first column at the right. */
  readonly rightToLeft: boolean;
  /** The sheet's page setup, unsaved changes included. */
  readonly pageSetup: PageSetup;
  /** The zoom in percent. */
  readonly zoom: number;
}

export const NOTHING_SELECTED: SelectionState = {
  hasWorkbook: false,
  hasFile: false,
  activeCell: "",
  sheetId: "",
  selectionFormat: null,
  merged: false,
  hasNote: false,
  hasLink: false,
  filtered: false,
  frozen: false,
  inPivot: false,
  table: "",
  sheetProtected: false,
  showsGridlines: true,
  showsHeadings: true,
  rightToLeft: false,
  pageSetup: {},
  zoom: 100,
};

/** With `before`, a format that looks the same stays the same record, so that nothing is drawn anew. */
export function readSelectionState(context: ViewContext, before: SelectionState): SelectionState {
  const sheet = context.gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();
  if (!sheet) return NOTHING_SELECTED;
  const state = context.lazyWorkbookRef.current;
  const range = sheet.getActiveRange();
  const pageSetup = state ? effectivePageSetup(state, sheet.getSheetId()) : {};
  const ofSheet = {
    hasWorkbook: true,
    hasFile: state !== undefined,
    sheetId: sheet.getSheetId(),
    filtered: sheet.getFilter() !== null,
    frozen: isFrozen(sheet),
    sheetProtected: isSheetProtected(state, sheet.getSheetId()),
    showsGridlines: !sheet.hasHiddenGridLines(),
    showsHeadings: showsHeadings(sheet),
    rightToLeft: sheet.getSheet().isRightToLeft() === BooleanNumber.TRUE,
    pageSetup: isSameJson(pageSetup, before.pageSetup) ? before.pageSetup : pageSetup,
    zoom: Math.round(sheet.getZoom() * 100),
  };
  if (!range) return { ...NOTHING_SELECTED, ...ofSheet };
  const cell = sheet.getActiveCell() ?? sheet.getRange(range.getRow(), range.getColumn());
  const link = state ? linkOfCell(state, sheet.getSheetId(), cell.getRow(), cell.getColumn()) : null;
  const format = cellFormat(sheet, cell, link);
  return {
    ...ofSheet,
    activeCell: cellAddress(cell.getRow(), cell.getColumn()),
    selectionFormat: sameStyleSnapshot(before.selectionFormat, format) ? before.selectionFormat : format,
    merged: cell.isPartOfMerge(),
    table: tableAt(state, sheet, cell.getRow(), cell.getColumn())?.name ?? "",
    inPivot: state !== undefined && touchesPivot(state, sheet.getSheetId(), range.getRange()),
    hasNote: Boolean(cell.getNote()),
    hasLink: Boolean(link) || hasLinkingFormula(cell),
  };
}

function isFrozen(sheet: FWorksheet): boolean {
  const { xSplit, ySplit } = sheet.getFreeze();
  return xSplit > 0 || ySplit > 0;
}
