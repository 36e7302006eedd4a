/**
 * Extends references that cover all records of a table when a record is added below: in formulas, names, lists and
 * rules. Otherwise, a lookup would silently miss the new record.
 */
import { type ICellData, type IRange, type IUndoRedoItem, ObjectMatrix } from "@univerjs/core";
import { getOrCreate } from "../../../../shared/index.ts";
import { type CellArea, parseArea } from "../../../../shared/workbook/index.ts";
import {
  cornersOf,
  cornersText,
  type FormulaTable,
  offsetFormula,
  qualifierOf,
  rewriteReferences,
  sheetNameMatches,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { changesOfNames, formulasToCompute } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, targetOf } from "../../grid/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";
import { growRules } from "../rules/grown-rules.ts";
import { joinStep, writeAlong } from "./writing-steps.ts";

interface Growth {
  /** The table before it grew. */
  readonly table: FormulaTable;
  readonly rows: number;
}

function coversRecords({ area, headerRows }: FormulaTable, range: CellArea): boolean {
  return (
    range.endRow === area.endRow &&
    (range.startRow === area.startRow || range.startRow === area.startRow + headerRows) &&
    range.startColumn >= area.startColumn &&
    range.endColumn <= area.endColumn
  );
}

function grownFormula(formula: string, sheetName: string, { table, rows }: Growth): string {
  if (!formula.includes(":") || !formula.includes(String(table.area.endRow + 1))) return formula;
  return rewriteReferences(formula, {
    reference(prefix, body) {
      const area = body.includes(":") ? parseArea(body) : undefined;
      const isThere = sheetNameMatches(prefix ? qualifierOf(prefix) : sheetName, table.sheetName);
      if (!area || !isThere || area.startRow === area.endRow || !coversRecords(table, area)) return prefix + body;
      const corners = cornersOf(body);
      // A reference with one absolute and one relative row, as in =SUM(E$2:E9), is a running total, and must not grow.
      if (new Set(corners.map(({ fixedRow }) => fixedRow)).size > 1) return prefix + body;
      for (const corner of corners) if (corner.row === area.endRow) corner.row += rows;
      return prefix + cornersText(corners);
    },
  });
}

/** Is called when a table grows. `grow` returns a reference extended by the new records. */
type Follower = (step: IUndoRedoItem, state: LazyWorkbook, grow: (reference: string) => string) => void;

const followers = new WeakMap<GridRuntime["univer"], Set<Follower>>();

/** Registers a function that extends references outside the grid, such as those of charts. */
export function followRecords({ univer }: GridRuntime, follower: Follower): Disposer {
  const all = getOrCreate(followers, univer, () => new Set());
  all.add(follower);
  return () => void all.delete(follower);
}

/** Extends the references as part of the undo step that added the records. */
export function growReferences(runtime: GridRuntime, state: LazyWorkbook, step: IUndoRedoItem, growth: Growth): void {
  const workbook = runtime.api.getWorkbook(step.unitID);
  if (!workbook) return;
  const { table, rows } = growth;
  const { appliesPlan } = state.flags;
  // This flag bypasses protection, which is meant for people's edits. Locked formulas have to be extended, too.
  state.flags.appliesPlan = true;
  try {
    joinStep(
      runtime,
      step,
      changesOfNames(runtime, step.unitID, (meaning) => grownFormula(meaning, "", growth)),
    );
    for (const sheet of workbook.getSheets()) {
      const isHere = sheet.getSheetName() === table.sheetName;
      const ranges = (before: readonly IRange[]) => {
        const after = before.map((range) =>
          coversRecords(table, range) ? { ...range, endRow: range.endRow + rows } : range,
        );
        return isHere ? { before, after } : undefined;
      };
      const formula = (text: string) => grownFormula(text, sheet.getSheetName(), growth);
      joinStep(runtime, step, growRules(runtime, targetOf(sheet), { ranges, formula }));
    }
    const formulas = formulasToCompute(runtime)[step.unitID] ?? {};
    for (const sheet of workbook.getSheets()) {
      const cells = new ObjectMatrix<ICellData>();
      new ObjectMatrix(formulas[sheet.getSheetId()] ?? {}).forValue((row, column, item) => {
        if (!item?.f.includes(":")) return;
        const { f, x = 0, y = 0 } = item;
        const formula = x || y ? offsetFormula(f, y, x) : f;
        const grown = grownFormula(formula, sheet.getSheetName(), growth);
        if (grown !== formula) cells.setValue(row, column, { f: grown, si: null });
      });
      writeAlong(runtime, { step, sheet }, cells);
    }
    for (const follow of followers.get(runtime.univer) ?? [])
      follow(step, state, (reference) => grownFormula(reference, "", growth));
  } finally {
    state.flags.appliesPlan = appliesPlan;
  }
}
