/**
 * Computes dependent lists for each cell. With a source such as "=INDIRECT(B2)" in a whole column, each row offers the
 * items of its own category. The grid would compute the source once, for the rule's first cell, and offer the same
 * items everywhere.
 */
import {
  DataValidationType,
  type ICellData,
  type IDataValidationRule,
  type IRange,
  type Nullable,
} from "@univerjs/core";
import { DataValidationModel, DataValidatorRegistryService } from "@univerjs/data-validation";
import { FormulaResultStatus, RegisterOtherFormulaService } from "@univerjs/engine-formula";
import {
  DataValidationCustomFormulaService,
  DataValidationListCacheService,
  ListValidator,
  SheetDataValidationModel,
} from "@univerjs/sheets-data-validation";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

const OWN_PLACE = /\b(?:ROW|COLUMN)\(\s*\)/i;

interface Cell {
  readonly row: number;
  readonly column: number;
}

/** Whether the source of a list differs from cell to cell. A source such as "=Items!A:A" is the same in all rows. */
function dependsOnCell({ type, formula1, ranges }: IDataValidationRule): boolean {
  const areas: readonly IRange[] = ranges;
  const [first] = areas;
  if (type !== DataValidationType.LIST || !formula1?.startsWith("=") || !first) return false;
  const hasRows = areas.some(({ startRow, endRow }) => startRow !== first.startRow || endRow !== startRow);
  const hasColumns = areas.some(
    ({ startColumn, endColumn }) => startColumn !== first.startColumn || endColumn !== startColumn,
  );
  if (!hasRows && !hasColumns) return false;
  return OWN_PLACE.test(formula1) || offsetFormula(formula1, hasRows ? 1 : 0, hasColumns ? 1 : 0) !== formula1;
}

export function installDependentLists({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(DataValidationModel);
  const places = injector.get(SheetDataValidationModel);
  const formulas = injector.get(DataValidationCustomFormulaService);
  const results = injector.get(RegisterOtherFormulaService);
  const lists = injector.get(DataValidationListCacheService);
  const validators = injector.get(DataValidatorRegistryService);

  const known = new WeakMap<IDataValidationRule, boolean>();
  function isDependent(rule: IDataValidationRule): boolean {
    const answer = known.get(rule) ?? dependsOnCell(rule);
    known.set(rule, answer);
    return answer;
  }

  /** Copies of rules made for a single cell, with that cell. */
  const cells = new WeakMap<IDataValidationRule, Cell>();
  function ruleOf<Rule extends IDataValidationRule>(rule: Rule, cell: Cell): Rule {
    const own = { ...rule };
    cells.set(own, cell);
    return own;
  }

  function sourceOf(unitId: string, sheetId: string, { uid }: IDataValidationRule, { row, column }: Cell) {
    const formula = formulas.getRuleFormulaInfo(unitId, sheetId, uid);
    const found = formula && results.getFormulaValueSync(unitId, sheetId, formula.formulaId);
    // The grid declares the result of a single cell, but there is one for each cell here.
    const sources = found?.result as Record<number, Record<number, Nullable<ICellData>[][]>> | undefined;
    return formula && sources?.[row - formula.originRow]?.[column - formula.originCol];
  }

  const disposers = [
    wrapMethod(formulas, "addRule", (add) => (unitId, sheetId, rule) => {
      // The event for a changed rule lacks its new ranges.
      const now = rules.getRuleById(unitId, sheetId, rule.uid) ?? rule;
      // The grid computes a list's formula only once, but a custom rule's formula for each cell.
      const { CUSTOM } = DataValidationType;
      add(unitId, sheetId, isDependent(now) ? { ...now, type: CUSTOM, formula2: undefined } : rule);
    }),
    wrapMethod(places, "getRuleByLocation", (find) => (unitId, sheetId, row, column) => {
      const rule = find(unitId, sheetId, row, column);
      return rule && isDependent(rule) ? ruleOf(rule, { row, column }) : rule;
    }),
    wrapMethod(lists, "getOrCompute", (compute) => (unitId, sheetId, rule) => {
      const cell = cells.get(rule);
      if (!cell) return compute(unitId, sheetId, rule);
      const source = sourceOf(unitId, sheetId, rule, cell);
      const result = { 0: { 0: source } } as never;
      const asked = { result, status: FormulaResultStatus.SUCCESS, formulaId: "", callbacks: new Set<never>() };
      const items = lists.computeAndCache(unitId, sheetId, rule, [asked]);
      lists.markRuleDirty(unitId, sheetId, rule.uid);
      return items;
    }),
  ];
  const list = validators.getValidatorItem(DataValidationType.LIST);
  if (list instanceof ListValidator)
    disposers.push(
      wrapMethod(
        list,
        "parseFormula",
        (parse) =>
          async (rule, ...place) =>
            isDependent(rule)
              ? { formula1: undefined, formula2: undefined, isFormulaValid: true }
              : parse(rule, ...place),
      ),
      wrapMethod(list, "isValidType", (check) => async (entry, formula, rule) => {
        if (!isDependent(rule)) return check(entry, formula, rule);
        const { unitId, subUnitId, row, column } = entry;
        const { formulaId = "" } = formulas.getRuleFormulaInfo(unitId, subUnitId, rule.uid) ?? {};
        await results.getFormulaValue(unitId, subUnitId, formulaId);
        // Cells out of sight have no computed source. They are checked once they are visible.
        if (!sourceOf(unitId, subUnitId, rule, { row, column })) return true;
        return check(entry, formula, ruleOf(rule, { row, column }));
      }),
    );
  return inReverse(disposers);
}
