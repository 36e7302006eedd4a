import { IDefinedNamesService, SetDefinedNameMutation } from "@univerjs/engine-formula";
import { SCOPE_WORKBOOK_VALUE_DEFINED_NAME } from "@univerjs/sheets";
import { parseArea } from "../../../shared/workbook/index.ts";
import { readFormulaReferences } from "../../../xlsx-runtime/formulas/index.ts";
import { applyMutation, type GridRuntime, withWriteFlags } from "../grid/index.ts";
import { type LazyWorkbook, unitIdOf } from "../view/index.ts";

const BUILT_IN = /^_xlnm/i;

/** The grid tells a formula from a reference by its sign. */
export function nameReference(formula: string): string {
  const [only, ...others] = readFormulaReferences(formula);
  const isReference = only && others.length === 0 && parseArea(formula.replace(/^.*!/s, ""));
  return isReference ? formula : `=${formula}`;
}

/** Names of single sheets stay with the file, and so do those that the grid doesn't take. */
export function installFileNames(runtime: GridRuntime, lazy: LazyWorkbook): void {
  const unitId = unitIdOf(lazy.file);
  const names = runtime.univer.__getInjector().get(IDefinedNamesService);
  lazy.uninstalledDefinedNames.clear();
  withWriteFlags(["file"], () => {
    for (const [at, { name, formula, sheetIndex }] of lazy.file.definedNames.entries()) {
      if (sheetIndex !== undefined || BUILT_IN.test(name)) continue;
      const formulaOrRefString = nameReference(formula);
      try {
        applyMutation(runtime, SetDefinedNameMutation.id, {
          unitId,
          id: `file-name-${at}`,
          name,
          formulaOrRefString,
          localSheetId: SCOPE_WORKBOOK_VALUE_DEFINED_NAME,
        });
      } catch {
        // It counts as not taken below.
      }
      if (names.getValueByName(unitId, name)?.formulaOrRefString !== formulaOrRefString)
        lazy.uninstalledDefinedNames.add(name);
    }
  });
}
