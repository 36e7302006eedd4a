import { ICommandService } from "@univerjs/core";
import {
  type ISetFormulaCalculationResultMutation,
  type ISetFormulaCalculationStartMutation,
  OtherFormulaMarkDirty,
  SetFormulaCalculationResultMutation,
  SetFormulaCalculationStartMutation,
} from "@univerjs/engine-formula";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

type FormulasBySheet = ISetFormulaCalculationStartMutation["dirtyUnitOtherFormulaMap"];

/**
 * The results of a calculation that began before a cell changed can come after that. The grid would take them for the
 * new content's, and let pass what a rule refuses. Those of the next calculation are on their way.
 */
export function dropOutdatedResults({ univer }: GridRuntime): Disposer {
  const outdated = new Set<string>();
  const hook = univer
    .__getInjector()
    .get(ICommandService)
    .beforeCommandExecuted(({ id, params }) => {
      if (id === OtherFormulaMarkDirty.id)
        for (const formula of formulasOf(params as FormulasBySheet)) outdated.add(formula);
      if (id === SetFormulaCalculationStartMutation.id)
        for (const formula of formulasOf((params as ISetFormulaCalculationStartMutation).dirtyUnitOtherFormulaMap))
          outdated.delete(formula);
      if (id !== SetFormulaCalculationResultMutation.id) return;
      const { unitOtherData } = params as ISetFormulaCalculationResultMutation;
      for (const sheets of Object.values(unitOtherData))
        for (const results of Object.values(sheets ?? {}))
          for (const formula of Object.keys(results ?? {})) if (outdated.has(formula)) delete results?.[formula];
    });
  return () => hook.dispose();
}

/** Their names are unique across sheets. */
const formulasOf = (marked: FormulasBySheet) =>
  Object.values(marked ?? {}).flatMap((sheets) =>
    Object.values(sheets ?? {}).flatMap((formulas) => Object.keys(formulas ?? {})),
  );
