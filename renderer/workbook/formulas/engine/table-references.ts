/** Formulas that name a table follow it: rows come and go in it and above it, while the formulas stay as they are. */
import { ICommandService, type Injector } from "@univerjs/core";
import {
  FormulaDataModel,
  IDependencyManagerService,
  type IFormulaDirtyData,
  IFunctionService,
  LexerTreeBuilder,
  SetFormulaCalculationStartMutation,
} from "@univerjs/engine-formula";
import type { FormulaTable } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { patchFormulaLexer } from "./formula-text.ts";
import { tablesOf } from "./workbook-tables.ts";

export function installTableReferences({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const functions = injector.get(IFunctionService);
  let tables: readonly FormulaTable[] = [];
  let key = "";
  const hook = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id !== SetFormulaCalculationStartMutation.id) return;
    const now = lazyWorkbookRef.current ? tablesOf(lazyWorkbookRef.current) : [];
    const nowKey = JSON.stringify(now);
    if (nowKey === key) return;
    [tables, key] = [now, nowKey];
    // The engine remembers how it read a formula, and with it where the tables were. It finds no single one again: most
    // are kept under a hash.
    functions.deleteFormulaAstCacheKey("");
    if (params) readTableFormulasAnew(injector, params as IFormulaDirtyData, now);
  });
  const restoreLexer = patchFormulaLexer(injector.get(LexerTreeBuilder), () => tables);
  return inReverse([() => hook.dispose(), restoreLexer]);
}

interface FormulaCell {
  readonly f: string;
  readonly si?: string;
}

/** It also keeps which cells a formula needs, for as long as its text stays the same. */
function readTableFormulasAnew(
  injector: Injector,
  calculation: IFormulaDirtyData,
  tables: readonly FormulaTable[],
): void {
  const names = tables.map(({ name }) => name.toLowerCase());
  // "=COUNT(Sales)" has no brackets.
  const isOfTable = (formula: string) =>
    formula.includes("[") || names.some((name) => formula.toLowerCase().includes(name));
  const needs = injector.get(IDependencyManagerService);
  const dirtyRanges = [...(calculation.dirtyRanges ?? [])];
  for (const [unitId, sheets] of Object.entries(injector.get(FormulaDataModel).getFormulaData()))
    for (const [sheetId, rows] of Object.entries(sheets ?? {})) {
      const cells = Object.entries(rows ?? {}).flatMap(([row, columns]) =>
        Object.entries<FormulaCell | null | undefined>(columns ?? {}).flatMap(([column, cell]) =>
          cell ? [{ row: Number(row), column: Number(column), cell }] : [],
        ),
      );
      // Of formulas that were filled down, only the first has a text.
      const shared = new Set(cells.flatMap(({ cell: { f, si } }) => (si && isOfTable(f) ? si : [])));
      for (const { row, column, cell } of cells) {
        if (!isOfTable(cell.f) && !(cell.si && shared.has(cell.si))) continue;
        needs.removeFormulaDependency(unitId, sheetId, row, column);
        const range = { startRow: row, endRow: row, startColumn: column, endColumn: column };
        dirtyRanges.push({ unitId, sheetId, range });
      }
    }
  calculation.dirtyRanges = dirtyRanges;
}
