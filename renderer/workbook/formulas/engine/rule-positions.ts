/** In a rule's formula, ROW() and COLUMN() are those of the cell that the rule is tried on. The engine counts from its first cell. */
import {
  FormulaDependencyTree,
  FormulaDependencyTreeVirtual,
  IFormulaDependencyGenerator,
  IOtherFormulaManagerService,
} from "@univerjs/engine-formula";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

export function installRulePositions({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(IOtherFormulaManagerService);
  return wrapMethod(injector.get(IFormulaDependencyGenerator), "generate", (generate) => async (isModel) => {
    const trees = await generate(isModel);
    const formulas = rules.getOtherFormulaData();
    for (const tree of trees) {
      // The other cells of a rule find theirs by the distance from the first.
      const first = tree instanceof FormulaDependencyTreeVirtual ? tree.refTree : tree;
      if (!(first instanceof FormulaDependencyTree) || !first.formulaId) continue;
      const range = formulas[first.unitId]?.[first.subUnitId]?.[first.formulaId]?.ranges[0];
      if (range) [first.row, first.column] = [range.startRow, range.startColumn];
    }
    return trees;
  });
}
