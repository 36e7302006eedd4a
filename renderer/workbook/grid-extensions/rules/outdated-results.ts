import { ICommandService, type Nullable } from "@univerjs/core";
import {
  type ISetFormulaCalculationResultMutation,
  type ISetFormulaCalculationStartMutation,
  OtherFormulaMarkDirty,
  RegisterOtherFormulaService,
  SetFormulaCalculationResultMutation,
  SetFormulaCalculationStartMutation,
} from "@univerjs/engine-formula";
import { type Disposer, type GridRuntime, inReverse } from "../../grid/index.ts";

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
        for (const { formula } of formulasOf(params as FormulasBySheet)) outdated.add(formula);
      if (id === SetFormulaCalculationStartMutation.id)
        for (const { formula } of formulasOf((params as ISetFormulaCalculationStartMutation).dirtyUnitOtherFormulaMap))
          outdated.delete(formula);
      if (id !== SetFormulaCalculationResultMutation.id) return;
      const { unitOtherData } = params as ISetFormulaCalculationResultMutation;
      for (const sheets of Object.values(unitOtherData))
        for (const results of Object.values(sheets ?? {}))
          for (const formula of Object.keys(results ?? {})) if (outdated.has(formula)) delete results?.[formula];
    });
  return () => hook.dispose();
}

/** How long after a calculation's results another one may begin by itself. */
const PAUSE_MS = 300;

/**
 * A calculation gives no results when another one takes its place, or when it needs cells that are still being read. Those
 * of cells come with the next one. Of rules the grid would forget them, and a list would have no options for good. So these
 * are asked for again, once.
 */
export function askAgainForLostResults({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(RegisterOtherFormulaService);
  const awaited = new Map<string, AskedFormula>();
  const asked = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const askAgain = () => {
    const lost = [...awaited.values()].filter(({ formula }) => !asked.has(formula));
    awaited.clear();
    for (const { unitId, sheetId, formula } of lost) {
      asked.add(formula);
      rules.markFormulaDirty(unitId, sheetId, formula);
    }
  };
  const hook = injector.get(ICommandService).onCommandExecuted(({ id, params }) => {
    if (id === SetFormulaCalculationStartMutation.id) {
      clearTimeout(timer);
      for (const one of formulasOf((params as ISetFormulaCalculationStartMutation).dirtyUnitOtherFormulaMap))
        awaited.set(one.formula, one);
    } else if (id === SetFormulaCalculationResultMutation.id) {
      for (const { formula } of formulasOf((params as ISetFormulaCalculationResultMutation).unitOtherData)) {
        awaited.delete(formula);
        asked.delete(formula);
      }
      clearTimeout(timer);
      if (awaited.size > 0) timer = setTimeout(askAgain, PAUSE_MS);
    }
  });
  return inReverse([() => hook.dispose(), () => clearTimeout(timer)]);
}

interface AskedFormula {
  readonly unitId: string;
  readonly sheetId: string;
  readonly formula: string;
}

interface BySheet {
  readonly [unitId: string]: Nullable<{ readonly [sheetId: string]: Nullable<object> }>;
}

/** Their names are unique across sheets. */
const formulasOf = (marked: BySheet | undefined): AskedFormula[] =>
  Object.entries(marked ?? {}).flatMap(([unitId, sheets]) =>
    Object.entries(sheets ?? {}).flatMap(([sheetId, formulas]) =>
      Object.keys(formulas ?? {}).map((formula) => ({ unitId, sheetId, formula })),
    ),
  );
