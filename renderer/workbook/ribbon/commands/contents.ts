/** What is written into cells by a command rather than typed. */
import { errorMessage } from "../../../../shared/index.ts";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { activeCellOf, gridTarget, type ViewCommandContext } from "../../view/index.ts";
import { t as shared } from "./messages.ts";

const t = defineMessages({
  appSymbolNeedsCell: ["请先选择要放符号的单元格。", "Select the cell for the symbol first."],
  appSymbolInsertFailed: ["无法插入符号。", "The symbol could not be inserted."],
  appSymbolInserted: ["已把“{char}”插入 {cell}。", 'Put "{char}" into {cell}.'],
});

/** Strings and quoted sheet names may hold parentheses of their own. */
export function hasBalancedParentheses(formula: string): boolean {
  const bare = formula.replace(/"(?:[^"]|"")*"/g, '""').replace(/'(?:[^']|'')*'!?/g, "");
  return bare.split("(").length === bare.split(")").length;
}

/** Gives what went wrong, or null. */
export async function setFormulaAtSelection(context: ViewCommandContext, text: string): Promise<string | null> {
  if (!context.gridRef.current) return shared.appWorkbookNotReady();
  const target = gridTarget(context);
  if (!target) return shared.appSelectCellFirst();
  const formula = text.trim();
  if (!formula.startsWith("=")) return shared.appFormulaStartsEquals();
  if (!hasBalancedParentheses(formula)) return shared.appUnbalancedParens();
  await keepTyping(target.workbook);
  const { sheet, range } = target;
  try {
    sheet.getRange(range.getRow(), range.getColumn()).setFormula(formula);
  } catch (error) {
    return errorMessage(error) || shared.appSetFormulaFailed();
  }
  context.setMessage(shared.appFormulaSet({ cell: cellAddress(range.getRow(), range.getColumn()) }));
  return null;
}

/** It goes behind what the cell shows; a formula's result would be lost with that, so there it joins the formula. */
function withSymbol(value: unknown, formula: string, symbol: string): string {
  return formula ? `${formula}&"${symbol}"` : `${value ?? ""}${symbol}`;
}

export function insertSymbol(context: ViewCommandContext, symbol: string) {
  const target = gridTarget(context);
  if (!target) return context.setMessage(t.appSymbolNeedsCell());
  const cell = activeCellOf(target);
  try {
    const content = withSymbol(cell.getRawValue(), cell.getFormula(), symbol);
    if (content.startsWith("=") && cell.getFormula()) cell.setFormula(content);
    else cell.setValue(content);
  } catch (error) {
    return context.setMessage(errorMessage(error) || t.appSymbolInsertFailed());
  }
  context.setMessage(t.appSymbolInserted({ char: symbol, cell: cellAddress(cell.getRow(), cell.getColumn()) }));
}
