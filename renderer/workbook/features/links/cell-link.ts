import type { FRange, FWorksheet } from "@univerjs/sheets/facade";
import type { CellPosition } from "../../../../shared/workbook/index.ts";
import { argumentsIn } from "../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import { cellKey, currentReference, placeOfKey } from "../../journal/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

type Changed = Pick<LazyWorkbook, "file" | "editJournal">;

/** The link of a cell, including unsaved changes. */
export function linkOfCell(state: LazyWorkbook, sheetId: string, row: number, column: number): string | null {
  const key = cellKey(row, column);
  const edited = state.editJournal.hyperlinks.get(sheetId)?.get(key);
  return edited !== undefined ? edited : (followedLink(state, state.hyperlinkTargets.get(sheetId)?.get(key)) ?? null);
}

interface CellLink extends CellPosition {
  readonly target: string;
}

export function linksOn(state: LazyWorkbook, sheetId: string): CellLink[] {
  const known = [state.hyperlinkTargets, state.editJournal.hyperlinks];
  const keys = new Set(known.flatMap((links) => [...(links.get(sheetId)?.keys() ?? [])]));
  return [...keys].flatMap((key) => {
    const { row, column } = placeOfKey(key);
    const target = linkOfCell(state, sheetId, row, column);
    return target === null ? [] : { row, column, target };
  });
}

/** A link to a place in the workbook, adjusted to the present cells and sheet names. */
export function followedLink<Target extends string | undefined>(state: Changed, target: Target): Target | string {
  return target?.startsWith("#") ? `#${currentReference(state, target.slice(1))}` : target;
}

const LINKING = /\bHYPERLINK\s*\(/i;

export const hasLinkingFormula = (cell: FRange): boolean => LINKING.test(cell.getFormula());

/** The target of a HYPERLINK formula. It has to be computed, since the file only stores the displayed text. */
export async function linkOfFormula({ api }: GridRuntime, sheet: FWorksheet, cell: FRange): Promise<string | null> {
  const formula = cell.getFormula();
  const call = LINKING.exec(formula);
  if (!call) return null;
  const [target = ""] = argumentsIn(formula.slice(call.index + call[0].length));
  const [unitId, sheetId, row, column] = [
    ...[sheet.getWorkbook().getUnitId(), sheet.getSheetId()],
    ...[cell.getRow(), cell.getColumn()],
  ] as const;
  const asked = { [unitId]: { [sheetId]: { [row]: { [column]: [`=${target}`] } } } };
  const found = await api.getFormula().executeFormulas(asked);
  return String(found[unitId]?.[sheetId]?.[row]?.[column]?.[0]?.value ?? "") || null;
}
