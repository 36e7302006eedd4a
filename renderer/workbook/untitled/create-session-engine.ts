import type { CellScalar, VisualObject, WorkbookOperationName } from "../../../shared/workbook/index.ts";
import { type OperationsByName, withSheetIds } from "../plans/index.ts";
import { CELL_CHANGES } from "./cells.ts";
import { type Draft, draftOf, type SessionOperations, sheetFrom } from "./draft.ts";
import { LAYOUT_CHANGES } from "./layout.ts";
import type { WorkbookSessionEngine } from "./session-engine.ts";
import { SHEET_CHANGES } from "./sheets.ts";
import type { EngineSheet, EngineSnapshot } from "./snapshot.ts";
import { VISUAL_CHANGES } from "./visuals.ts";

/** The supported operations. Those for features that only files have, such as filters and tables, are missing. */
const CHANGES: Partial<SessionOperations> = {
  ...CELL_CHANGES,
  ...LAYOUT_CHANGES,
  ...SHEET_CHANGES,
  ...VISUAL_CHANGES,
};

function change<Name extends WorkbookOperationName>(draft: Draft, name: Name, op: OperationsByName[Name]): void {
  const apply = CHANGES[name];
  if (!apply)
    throw new Error(
      `${name} needs a workbook file — this untitled workbook is not one yet. Open or create a file first.`,
    );
  apply(draft, op);
}

const BLANK: readonly EngineSheet[] = [{ id: "sheet-1", name: "Sheet1", cells: new Map() }];

/** Creates the workbook. `resultOf` gives the results that the grid has computed for its formulas. */
export function createSessionEngine(
  resultOf: (sheetId: string, address: string) => CellScalar = () => null,
): WorkbookSessionEngine {
  let current: EngineSnapshot = { revision: 0, sheets: BLANK };
  const earlier: (readonly EngineSheet[])[] = [];

  function move(sheets: readonly EngineSheet[]): { revision: number } {
    current = { revision: current.revision + 1, sheets };
    return { revision: current.revision };
  }

  const isNamed = (key: string) => (visual: VisualObject) => visual.chartPath === key || visual.id === key;

  return {
    getSnapshot: () => current,
    plan({ operations }) {
      const draft: Draft = { sheets: current.sheets.map(draftOf), findings: [], resultOf };
      for (const op of operations) change(draft, op.op, withSheetIds(op, draft.sheets));
      return { from: current, sheets: draft.sheets.map(sheetFrom), findings: draft.findings };
    },
    apply({ from, sheets }) {
      if (from !== current) throw new Error("The workbook has changed since this plan was made.");
      earlier.push(current.sheets);
      return move(sheets);
    },
    undo() {
      const before = earlier.pop();
      if (!before) throw new Error("There is nothing to undo.");
      return move(before);
    },
    findVisual: (key) => current.sheets.flatMap(({ visuals = [] }) => visuals).find(isNamed(key)),
    replaceVisual(key, visual) {
      const sheets = current.sheets.map((sheet) =>
        sheet.visuals?.some(isNamed(key))
          ? { ...sheet, visuals: sheet.visuals.map((one) => (isNamed(key)(one) ? visual : one)) }
          : sheet,
      );
      current = { ...current, sheets };
    },
  };
}
