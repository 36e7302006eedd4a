import {
  areaContains,
  type CellScalar,
  type FormatPatch,
  type VisualObject,
  type WorkbookOperationName,
} from "../../../shared/workbook/index.ts";
import { areaOf, type OperationsByName } from "../plans/index.ts";
import type { CellRecord } from "../reading/index.ts";
import type { EngineSheet } from "./snapshot.ts";

/** A sheet that is being changed by a plan. The original snapshot isn't modified. */
export interface DraftSheet {
  readonly id: string;
  name: string;
  isHidden: boolean;
  cells: Map<string, CellRecord>;
  visuals: VisualObject[];
  styles: (readonly [range: string, format: FormatPatch])[];
  merges: string[];
  rowHeights: Map<number, number>;
  colWidths: Map<string, number>;
}

export interface Draft {
  readonly sheets: DraftSheet[];
  /** Notes for the agent on the outcome, such as how many cells a replacement has changed. */
  readonly findings: string[];
  /** Returns the grid's result for a formula. */
  readonly resultOf: (sheetId: string, address: string) => CellScalar;
}

export function draftOf(sheet: EngineSheet): DraftSheet {
  return {
    id: sheet.id,
    name: sheet.name,
    isHidden: sheet.hidden === true,
    cells: new Map(sheet.cells),
    visuals: [...(sheet.visuals ?? [])],
    styles: [...(sheet.styles ?? [])],
    merges: [...(sheet.merges ?? [])],
    rowHeights: new Map(sheet.rowHeights),
    colWidths: new Map(sheet.colWidths),
  };
}

export function emptySheet(id: string, name: string): DraftSheet {
  return draftOf({ id, name, cells: new Map() });
}

export function sheetFrom(draft: DraftSheet): EngineSheet {
  const { id, name, isHidden, cells, visuals, styles, merges, rowHeights, colWidths } = draft;
  return {
    id,
    name,
    cells,
    ...(isHidden && { hidden: true }),
    ...(visuals.length > 0 && { visuals }),
    ...(styles.length > 0 && { styles }),
    ...(merges.length > 0 && { merges }),
    ...(rowHeights.size > 0 && { rowHeights }),
    ...(colWidths.size > 0 && { colWidths }),
  };
}

export function draftSheet({ sheets }: Draft, sheetId: string): DraftSheet {
  const sheet = sheets.find(({ id }) => id === sheetId);
  if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
  return sheet;
}

export function formatAt({ styles }: DraftSheet, row: number, column: number): string | undefined {
  const isMeant = ([range, { numberFormat }]: DraftSheet["styles"][number]) =>
    numberFormat !== undefined && areaContains(areaOf(range), row, column);
  return styles.findLast(isMeant)?.[1].numberFormat ?? undefined;
}

/** The functions by which operations change the draft. */
export type SessionOperations = {
  readonly [Name in WorkbookOperationName]: (draft: Draft, op: OperationsByName[Name]) => void;
};
