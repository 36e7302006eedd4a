import { type ICellData, ICommandService, type Nullable, ObjectMatrix, type Worksheet } from "@univerjs/core";
import { type ISetArrayFormulaDataMutationParams, SetArrayFormulaDataMutation } from "@univerjs/engine-formula";
import {
  ConditionalFormattingRuleModel,
  ConditionalFormattingViewModel,
} from "@univerjs/sheets-conditional-formatting";
import { areasTouch, type CellArea } from "../../../../shared/workbook/index.ts";
import {
  type Disposer,
  type GridRuntime,
  hasContent,
  inReverse,
  spilledResults,
  wrapMethod,
} from "../../grid/index.ts";

/** The private method by which the grid computes how rules format cells. */
interface RuleLooks extends Pick<ConditionalFormattingViewModel, "markRuleDirty"> {
  _createRuleCalculateUnitInstance(...rule: readonly unknown[]): Nullable<{
    readonly _context: { readonly worksheet: Worksheet; getCellValue(row: number, column: number): ICellData };
  }>;
}

/** Makes data bars, colour scales and other rules include spilled results. */
export function includeSpilledResults({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const looks: RuleLooks = injector.get(ConditionalFormattingViewModel) as never;
  const rules = injector.get(ConditionalFormattingRuleModel);

  function updateRules({ arrayFormulaRange }: ISetArrayFormulaDataMutationParams): void {
    for (const [unitId, sheets] of Object.entries(arrayFormulaRange))
      for (const [sheetId, filled] of Object.entries(sheets ?? {})) {
        const areas: CellArea[] = [];
        new ObjectMatrix<CellArea>(filled ?? {}).forValue((_row, _column, area) => void areas.push(area));
        for (const { cfId, ranges } of rules.getSubunitRules(unitId, sheetId) ?? [])
          if (ranges.some((range) => areas.some((area) => areasTouch(area, range))))
            looks.markRuleDirty(unitId, sheetId, cfId);
      }
  }

  const results = injector.get(ICommandService).onCommandExecuted(({ id, params }) => {
    if (id === SetArrayFormulaDataMutation.id) updateRules(params as ISetArrayFormulaDataMutationParams);
  });
  return inReverse([
    () => results.dispose(),
    wrapMethod(looks, "_createRuleCalculateUnitInstance", (create) => (...rule) => {
      const made = create(...rule);
      if (made) {
        const { _context: context } = made;
        const { worksheet, getCellValue } = context;
        context.getCellValue = (row, column) => {
          const own = getCellValue(row, column);
          return hasContent(own) ? own : (spilledResults(injector, worksheet)[row]?.[column] ?? own);
        };
      }
      return made;
    }),
  ]);
}
