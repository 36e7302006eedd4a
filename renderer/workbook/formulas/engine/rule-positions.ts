/**
 * Corrects how the engine computes the formulas of conditional formats and data validations, which apply to many cells.
 */
import { getIntersectRange, type Nullable, Rectangle } from "@univerjs/core";
import {
  FormulaDependencyTree,
  FormulaDependencyTreeVirtual,
  IFormulaDependencyGenerator,
  IOtherFormulaManagerService,
} from "@univerjs/engine-formula";
import { FormulaRefRangeService } from "@univerjs/sheets-formula";
import { cornersOf, cornersText, rewriteReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

export function installRulePositions(runtime: GridRuntime): Disposer {
  return inReverse([
    keepRulesOutOfCells(FormulaDependencyTree),
    keepRulesOutOfCells(FormulaDependencyTreeVirtual),
    countFromSheet(runtime),
    moveFixedReferences(runtime),
    subtractAtOnce(),
  ]);
}

interface FormulaTree {
  readonly formulaId?: Nullable<string>;
  toRTreeItem(): FormulaDependencyTree["rangeList"];
}

/**
 * The result of a rule stands in no cell, so no formula can read it. The engine assigns it to cells from A1 on, and
 * would search for formulas that read these, which takes half a minute in a long list.
 */
function keepRulesOutOfCells({ prototype }: { readonly prototype: FormulaTree }): Disposer {
  const own = prototype.toRTreeItem;
  prototype.toRTreeItem = function () {
    return this.formulaId ? [] : own.call(this);
  };
  return () => {
    prototype.toRTreeItem = own;
  };
}

/**
 * In a rule's formula, ROW() and COLUMN() mean the cell to which the rule is applied. The engine counts them from the
 * rule's first cell instead of from A1.
 */
function countFromSheet({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(IOtherFormulaManagerService);
  return wrapMethod(injector.get(IFormulaDependencyGenerator), "generate", (generate) => async (isModel) => {
    const trees = await generate(isModel);
    const formulas = rules.getOtherFormulaData();
    for (const tree of trees) {
      // The other cells of a rule are placed by their distance from the first.
      const first = tree instanceof FormulaDependencyTreeVirtual ? tree.refTree : tree;
      if (!(first instanceof FormulaDependencyTree) || !first.formulaId) continue;
      const range = formulas[first.unitId]?.[first.subUnitId]?.[first.formulaId]?.ranges[0];
      if (range) [first.row, first.column] = [range.startRow, range.startColumn];
    }
    return trees;
  });
}

type Corners = ReturnType<typeof cornersOf>;

const eachReference = (formula: string, change: (corners: Corners) => string) =>
  rewriteReferences(formula, { reference: (prefix, body) => prefix + change(cornersOf(body)) });

const withoutDollars = (formula: string) =>
  eachReference(formula, (corners) =>
    cornersText(corners.map((corner) => ({ ...corner, fixedRow: false, fixedColumn: false }))),
  );

/** The formula `now` with the dollar signs that its references had in `before`. */
function withDollarsOf(before: string, now: string): string {
  const references: Corners[] = [];
  eachReference(before, (corners) => `${references.push(corners)}`);
  return eachReference(now, (corners) => {
    const marks = references.shift();
    return cornersText(
      corners.map((corner, at) => {
        const { fixedRow = false, fixedColumn = false } = marks?.[at] ?? {};
        return { ...corner, fixedRow, fixedColumn };
      }),
    );
  });
}

/**
 * When rows and columns move, the grid doesn't adjust absolute references such as "$F" in a rule, as if the
 * formula were copied. So it gets them without their dollar signs, which are put back afterwards.
 */
function moveFixedReferences({ univer }: GridRuntime): Disposer {
  const rules = univer.__getInjector().get(FormulaRefRangeService);
  return inReverse([
    wrapMethod(
      rules,
      "transformFormulaByEffectCommand",
      (transform) => (unitId, sheetId, formula, change) =>
        rewriteReferences(formula, {
          // Each reference is adjusted on its own. In a whole formula, lost ones would disturb the matching of dollar
          // signs.
          reference: (prefix, body) =>
            withDollarsOf(
              prefix + body,
              transform(unitId, sheetId, `=${withoutDollars(prefix + body)}`, change).slice(1),
            ),
        }),
    ),
    wrapMethod(
      rules,
      "registerFormula",
      (register) => (unitId, sheetId, formula, follow) =>
        register(unitId, sheetId, withoutDollars(formula), (now) => follow(withDollarsOf(formula, now))),
    ),
  ]);
}

/**
 * The grid merges the remaining areas after each one that it subtracts, which takes half a second for striped
 * lists.
 */
function subtractAtOnce(): Disposer {
  return wrapMethod(Rectangle, "subtractMulti", () => (areas, taken) => {
    if (taken.length === 0) return areas;
    return Rectangle.mergeRanges(
      areas.flatMap((area) =>
        taken
          .filter((one) => getIntersectRange(area, one))
          .reduce((left, one) => left.flatMap((part) => Rectangle.subtract(part, one)), [area]),
      ),
    );
  });
}
