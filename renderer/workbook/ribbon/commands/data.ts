/** Sorting, filtering and checking data. */
import { SplitDelimiterEnum } from "@univerjs/sheets";
import { areaAddress } from "../../../../shared/workbook/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { importCsvFromFile, openSort, openSubtotals, showSubtotalDetails } from "../../panels/index.ts";
import { dataAreaOf, hasHeaderRow, loadForCommand, rangeOf, tableAt } from "../../tables/index.ts";
import { type CommandHandlers, gridCommand, onSelection } from "../../view/index.ts";
import { removeDuplicates } from "./duplicates.ts";
import { t } from "./messages.ts";

/** By the active cell's column. */
const sort = (direction: "asc" | "desc") =>
  onSelection(async (target, _, context) => {
    await keepTyping(target.workbook);
    const area = await dataAreaOf(target, context);
    if (area.startRow === area.endRow) return context.setMessage(t.selectRangeFirst());
    if (!(await loadForCommand(target, area, context))) return;
    const { api, workbook, sheet, range } = target;
    const colIndex = sheet.getActiveCell()?.getColumn() ?? range.getColumn();
    await api.executeCommand("sheet.command.sort-range", {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      range: rangeOf(area),
      orderRules: [{ type: direction, colIndex }],
      hasTitle: hasHeaderRow(target, area),
    });
    sheet.setActiveRange(sheet.getRange(areaAddress(area)));
  });

/** A table's filter begins at its own headings, whatever stands right above them. */
const toggleFilter = onSelection(async (target, _, context) => {
  const { api, workbook, sheet, range } = target;
  await keepTyping(workbook);
  const state = context.lazyWorkbookRef.current;
  const isOneCell = range.getWidth() === 1 && range.getHeight() === 1;
  if (!state || sheet.getFilter() || !isOneCell || !tableAt(state, sheet, range))
    return api.executeCommand("sheet.command.smart-toggle-filter");
  return api.executeCommand("sheet.command.set-filter-range", {
    unitId: workbook.getId(),
    subUnitId: sheet.getSheetId(),
    range: rangeOf(await dataAreaOf(target, context)),
  });
});

const DELIMITERS: Readonly<Record<string, SplitDelimiterEnum>> = {
  comma: SplitDelimiterEnum.Comma,
  tab: SplitDelimiterEnum.Tab,
  semicolon: SplitDelimiterEnum.Semicolon,
  space: SplitDelimiterEnum.Space,
};

/** The panel's own names for what it opens with. */
const RULE_PANELS: Readonly<Record<string, number>> = {
  new: 1,
  manage: 2,
  highlight: 3,
  rank: 4,
  formula: 5,
  "color-scale": 6,
  "data-bar": 7,
  icons: 8,
  "clear-selection": 9,
  "clear-sheet": 10,
};

export const DATA_COMMANDS: CommandHandlers = {
  "sort-asc": sort("asc"),
  "sort-desc": sort("desc"),
  "sort-custom-open": onSelection(openSort),
  "subtotal-open": onSelection(openSubtotals),
  "subtotal-details": onSelection(async (target, shown, context) => {
    await keepTyping(target.workbook);
    return showSubtotalDetails(context, target, shown === "show");
  }),
  "filter-toggle": toggleFilter,
  "filter-clear": gridCommand("sheet.command.clear-filter-criteria"),
  "filter-reapply": gridCommand("sheet.command.re-calc-filter"),
  "remove-duplicates": onSelection(removeDuplicates),
  "text-to-columns": onSelection((target, delimiter, context) => {
    const { api, workbook, sheet, range } = target;
    if (range.getWidth() > 1) return context.setMessage(t.splitOneColumn());
    const custom = /^custom=(.+)$/.exec(delimiter)?.[1];
    return api.executeCommand("sheet.command.split-text-to-columns", {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      range: range.getRange(),
      delimiter: custom ? SplitDelimiterEnum.Custom : DELIMITERS[delimiter],
      customDelimiter: custom,
      treatMultipleDelimitersAsOne: delimiter === "space",
    });
  }),
  /** With the rule that the cells have, else with a new one. */
  "validation-open": onSelection(async ({ api, workbook, range }) => {
    await keepTyping(workbook);
    const ruleId = range.getDataValidation()?.rule.uid;
    return ruleId
      ? api.executeCommand("data-validation.operation.open-validation-panel", { ruleId })
      : api.executeCommand("data-validation.command.addRuleAndOpen");
  }),
  "validation-manage": gridCommand("data-validation.operation.open-validation-panel", {}),
  "validation-clear": onSelection(({ api, workbook, sheet, ranges }) =>
    api.executeCommand("sheets.command.clear-range-data-validation", {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      ranges,
    }),
  ),
  "conditional-format": onSelection(({ api }, panel) =>
    api.executeCommand("sheet.operation.open.conditional.formatting.panel", { value: RULE_PANELS[panel] }),
  ),
  "import-csv": (context) => importCsvFromFile(context),
};
