/** Commands that write into cells: formulas, dates and series. */
import { cellAddress, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { defineMessages, type RibbonItem, wordsFor } from "../../../ui-kit/index.ts";
import { keepTyping, roomFor } from "../../grid/index.ts";
import { makeRoomForNumbers, serialOfDate } from "../../numbers/index.ts";
import { cellFormat, type FillOptions, fillSeriesBlocks, SeriesDialog } from "../../panels/index.ts";
import {
  activeCellOf,
  type GridTarget,
  gridCommand,
  gridTarget,
  onSelection,
  type ViewCommandContext,
} from "../../view/index.ts";
import { defineAction, defineCommand } from "../command.ts";
import { hasSelection, type RibbonState } from "../state.ts";
import { inOneStep } from "./one-step.ts";

const t = defineMessages({
  fill: ["填充", "Fill"],
  fillDown: ["向下填充", "Fill Down"],
  fillRight: ["向右填充", "Fill Right"],
  series: ["序列…", "Series…"],
  appWorkbookNotReady: ["工作簿还没有准备好，请稍后再试。", "The workbook isn't ready yet. Try again in a moment."],
  appSelectCellFirst: ["请先选择一个单元格。", "Select a cell first."],
  appSetFormulaFailed: ["无法写入公式。", "The formula could not be written."],
  appFormulaStartsEquals: ["公式要以“=”开头。", 'A formula starts with "=".'],
  appUnbalancedParens: ["公式中的括号不成对。", "The formula's parentheses don't match."],
  appFormulaSet: ["公式已写入 {cell}。", "The formula is in {cell}."],
});

/** Strings and quoted sheet names may contain parentheses. */
export function hasBalancedParentheses(formula: string): boolean {
  const bare = formula.replace(/"(?:[^"]|"")*"/g, '""').replace(/'(?:[^']|'')*'!?/g, "");
  return bare.split("(").length === bare.split(")").length;
}

/** Writes a formula into the selected cell. Returns an error message, or null. */
async function setFormulaAtSelection(context: ViewCommandContext, text: string): Promise<string | null> {
  if (!context.gridRef.current) return t.appWorkbookNotReady();
  const target = gridTarget(context);
  if (!target) return t.appSelectCellFirst();
  const formula = text.trim();
  if (!formula.startsWith("=")) return t.appFormulaStartsEquals();
  if (!hasBalancedParentheses(formula)) return t.appUnbalancedParens();
  await keepTyping(target.workbook);
  const { sheet, range } = target;
  try {
    sheet.getRange(range.getRow(), range.getColumn()).setFormula(formula);
  } catch (error) {
    return wordsFor(error, t.appSetFormulaFailed());
  }
  context.setMessage(t.appFormulaSet({ cell: cellAddress(range.getRow(), range.getColumn()) }));
  return null;
}

const PATTERNS: Readonly<Record<string, string>> = { date: "yyyy/m/d", time: "h:mm" };

/** Enters the current date or time as a constant value. The time has no seconds. */
const enterNow = onSelection((target, part, { lazyWorkbookRef }) => {
  const now = new Date();
  const today = new Date(Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()));
  const value =
    part === "date"
      ? serialOfDate(today, lazyWorkbookRef.current?.file.date1904)
      : (now.getHours() * 60 + now.getMinutes()) / (24 * 60);
  const cell = activeCellOf(target);
  inOneStep(target, () => {
    cell.setValue({ v: value, s: { n: { pattern: PATTERNS[part] ?? "General" } } });
    makeRoomForNumbers({ sheet: target.sheet, ranges: [cell.getRange()] });
  });
});

/** Writes the series into the selected cells. If there is only one, the series continues up to its stop value. */
function fillSeries(target: GridTarget, options: FillOptions): void {
  const { sheet, range } = target;
  const [top, left] = [range.getRow(), range.getColumn()];
  const room = options.direction === "rows" ? FORMULA_MAX_COLUMN + 1 - left : FORMULA_MAX_ROW + 1 - top;
  const blocks = fillSeriesBlocks(range.getRawValues(), options, room);
  inOneStep(target, () => {
    for (const { row, column, values } of blocks) {
      const [startRow, startColumn] = [top + row, left + column];
      const [endRow, endColumn] = [startRow + values.length - 1, startColumn + (values[0]?.length ?? 1) - 1];
      const filled = roomFor(sheet, { startRow, endRow, startColumn, endColumn });
      filled.setValues(values.map((cells) => [...cells]));
      // The series has the number format of its first cell.
      const first = options.direction === "rows" ? sheet.getRange(top + row, left) : sheet.getRange(top, left + column);
      const pattern = cellFormat(sheet, first).numberFormat;
      if (pattern !== "General") filled.setNumberFormat(pattern);
    }
  });
}

defineAction("enter-now", enterNow, { "Mod+Semicolon": "date", "Mod+Shift+Semicolon": "time" });
defineAction("set-formula", async (context, formula) => {
  const failure = await setFormulaAtSelection(context, formula);
  if (failure !== null) context.setMessage(failure);
});

export const fillMenu: RibbonItem<RibbonState> = {
  kind: "menu",
  label: t.fill,
  icon: "fillDown",
  enabled: hasSelection,
  items: [
    defineCommand("fill-down", {
      label: t.fillDown,
      keys: ["Mod+D"],
      run: gridCommand("sheet.command.copy-down"),
    }),
    defineCommand("fill-right", {
      label: t.fillRight,
      keys: ["Mod+R"],
      run: gridCommand("sheet.command.copy-right"),
    }),
    defineCommand("fill-series-open", {
      label: t.series,
      opens: ({ host, target, onClose }) => (
        <SeriesDialog
          direction={target.range.getWidth() > target.range.getHeight() ? "rows" : "columns"}
          date1904={host.commandContext().lazyWorkbookRef.current?.file.date1904 ?? false}
          fill={(options) => fillSeries(target, options)}
          onClose={onClose}
        />
      ),
    }),
  ],
};
