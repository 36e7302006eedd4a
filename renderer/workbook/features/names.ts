import { IDefinedNamesService } from "@univerjs/engine-formula";
import { SCOPE_WORKBOOK_VALUE_DEFINED_NAME } from "@univerjs/sheets";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { parseArea } from "../../../shared/workbook/index.ts";
import { readFormulaReferences, rewriteReferences } from "../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { type LazyWorkbook, unitIdOf } from "../view/index.ts";

const BUILT_IN = /^_xlnm/i;
/**
 * The most names that are passed to the grid, which lists all of them when people type a formula. Old workbooks may
 * have thousands of unused names.
 */
export const MAX_GRID_NAMES = 20_000;

/** Whether a name is hidden: formulas can use it, but it isn't in any list. */
export const isHiddenName = ({ univer }: GridRuntime, unitId: string, name: string): boolean =>
  univer.__getInjector().get(IDefinedNamesService).getValueByName(unitId, name)?.hidden === true;

export const seenNames = (runtime: GridRuntime, workbook: FWorkbook) =>
  workbook.getDefinedNames().filter((name) => !isHiddenName(runtime, workbook.getId(), name.getName()));

/** Defines a name. It replaces a hidden one, which people can't know. */
export function defineName(runtime: GridRuntime, workbook: FWorkbook, name: string, reference: string): void {
  if (isHiddenName(runtime, workbook.getId(), name)) workbook.deleteDefinedName(name);
  workbook.insertDefinedName(name, withAbsoluteReferences(reference));
}

/**
 * The reference of a name with absolute addresses, since people and agents mean exactly these cells. In a file, Data!A1
 * would be relative to each formula.
 */
export const withAbsoluteReferences = (reference: string): string =>
  rewriteReferences(reference, {
    reference: (prefix, body) => prefix + body.replace(/\$?([A-Z]+|\d+)/gi, "$$$1"),
  });

/** The meaning of a name for the grid, which recognises formulas by their "=". */
export function nameReference(formula: string): string {
  const [only, ...others] = readFormulaReferences(formula);
  const isReference = only && others.length === 0 && parseArea(formula.replace(/^.*!/s, ""));
  return isReference ? formula : `=${formula}`;
}

/**
 * Passes the file's names to the grid. Sheets' own names, and those that the grid doesn't accept, are left out and stay
 * in the file. All are passed together, since the grid goes through all names after each call.
 */
export function installFileNames({ univer }: GridRuntime, lazy: LazyWorkbook): void {
  const unitId = unitIdOf(lazy.file);
  const service = univer.__getInjector().get(IDefinedNamesService);
  const ofWorkbook = lazy.file.definedNames.flatMap(({ name, formula, sheetIndex, hidden }, at) =>
    sheetIndex !== undefined || BUILT_IN.test(name)
      ? []
      : { id: `file-name-${at}`, name: name.trim(), formula, ...(hidden && { hidden }) },
  );
  ofWorkbook.sort((one, other) => Number(one.hidden ?? false) - Number(other.hidden ?? false));
  const names = ofWorkbook.slice(0, MAX_GRID_NAMES).map(({ formula, ...entry }) => ({
    ...entry,
    formulaOrRefString: nameReference(formula).trim(),
    localSheetId: SCOPE_WORKBOOK_VALUE_DEFINED_NAME,
  }));
  const earlier = service.getDefinedNameMap(unitId);
  service.registerDefinedNames(unitId, { ...earlier, ...Object.fromEntries(names.map((entry) => [entry.id, entry])) });
  lazy.uninstalledDefinedNames.clear();
  for (const { id, name } of ofWorkbook)
    if (service.getValueByName(unitId, name)?.id !== id) lazy.uninstalledDefinedNames.add(name);
}
