/** Converts data validations of the file to the grid's records. */
import {
  DataValidationErrorStyle,
  DataValidationOperator,
  DataValidationRenderMode,
  DataValidationType,
  type ISheetDataValidationRule,
} from "@univerjs/core";
import { AddDataValidationMutation } from "@univerjs/data-validation";
import { compact, isOneOf } from "../../../../shared/index.ts";
import type { DataValidation } from "../../../../shared/workbook/index.ts";
import { applyMutation, type GridRuntime } from "../../grid/index.ts";
import { mapRangeToCurrent } from "../../journal/index.ts";
import { type LazyWorkbook, unitIdOf } from "../../view/index.ts";

const TYPES = Object.values(DataValidationType);
const COMPARING_NOTHING: readonly string[] = [
  DataValidationType.LIST,
  DataValidationType.CUSTOM,
  DataValidationType.CHECKBOX,
  DataValidationType.ANY,
];
const OPERATORS = Object.values(DataValidationOperator);
const ERROR_STYLES: Readonly<Record<string, DataValidationErrorStyle>> = {
  information: DataValidationErrorStyle.INFO,
  warning: DataValidationErrorStyle.WARNING,
};

/** The formula in the grid's form: constants without "=", formulas with it, and the items of a list without quotes. */
function gridFormula(formula: string | undefined, type: string): string | undefined {
  if (formula === undefined) return undefined;
  const [, items] = /^"(.*)"$/s.exec(formula) ?? [];
  if (type === DataValidationType.LIST && items !== undefined) return items.replaceAll('""', '"');
  return formula.trim() !== "" && Number.isFinite(Number(formula)) ? formula : `=${formula}`;
}

/** The grid's record of a validation. Undefined for kinds that the grid doesn't know. */
function gridValidation(rule: DataValidation): Omit<ISheetDataValidationRule, "uid" | "ranges"> | undefined {
  const type = rule.ruleType === "none" ? DataValidationType.ANY : rule.ruleType;
  if (!isOneOf(type, TYPES)) return undefined;
  const [formula1, second] = rule.formulas.map((formula) => gridFormula(formula, type));
  // Some programs also write a second formula for lists, which the grid would read as the colours of the items.
  const formula2 = type === DataValidationType.LIST ? undefined : second;
  const compares = !COMPARING_NOTHING.includes(type);
  const operator = isOneOf(rule.operator, OPERATORS) ? rule.operator : DataValidationOperator.BETWEEN;
  return compact({
    type,
    formula1,
    formula2,
    operator: compares ? operator : undefined,
    allowBlank: rule.allowBlank,
    showDropDown: type === DataValidationType.LIST ? !rule.suppressDropdown : undefined,
    // With this mode, the cell keeps its format. Otherwise, its text would appear as a coloured label.
    renderMode: type === DataValidationType.LIST ? DataValidationRenderMode.ARROW : undefined,
    showInputMessage: rule.showInputMessage,
    showErrorMessage: rule.showErrorMessage,
    errorStyle: ERROR_STYLES[rule.errorStyle ?? ""] ?? DataValidationErrorStyle.STOP,
    errorTitle: rule.errorTitle,
    error: rule.error,
    promptTitle: rule.promptTitle,
    prompt: rule.prompt,
  });
}

/** Loads the validations of a sheet. It must be called within `whileWritingFile`. */
export function installValidations(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  sheetId: string,
  rules: readonly DataValidation[],
): void {
  if (lazy.appliedDvSheets.has(sheetId)) return;
  lazy.appliedDvSheets.add(sheetId);
  const ops = lazy.editJournal.structuralOps.get(sheetId) ?? [];
  for (const [at, file] of rules.entries()) {
    const ranges = file.ranges.flatMap((range) => mapRangeToCurrent(range, ops));
    const rule = gridValidation(file);
    if (!rule || ranges.length === 0) continue;
    try {
      applyMutation(runtime, AddDataValidationMutation.id, {
        unitId: unitIdOf(lazy.file),
        subUnitId: sheetId,
        rule: { ...rule, uid: `file-dv-${sheetId}-${at}`, ranges },
      });
    } catch {
      // A rule that the grid rejects is left out, so that the rest of the sheet can be loaded.
    }
  }
}
