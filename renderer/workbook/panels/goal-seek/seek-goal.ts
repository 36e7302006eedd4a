import { cellAddress, parseArea } from "../../../../shared/workbook/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import { resolveReference } from "../../dialogs/index.ts";
import { numberFinder } from "../../formulas/index.ts";
import type { FileChangeContext } from "../../plans/index.ts";
import { settleLastEntry } from "../../reading/index.ts";
import { type GridTarget, runWorkbookTask } from "../../view/index.ts";
import { solveFor } from "./solve.ts";
import { t } from "./texts.ts";

export interface GoalRequest {
  /** The cell with the formula whose result should become `goal`. */
  readonly formulaCell: string;
  readonly goal: number;
  /** The cell with the number that is sought. */
  readonly changingCell: string;
}

function cellOf({ workbook, sheet: home }: GridTarget, text: string) {
  const found = resolveReference(text, []);
  const area = parseArea(found?.address);
  const sheet = found?.sheet === undefined ? home : workbook.getSheetByName(found.sheet);
  const isCell = area && area.startRow === area.endRow && area.startColumn === area.endColumn;
  if (!sheet || !isCell || area.startRow >= sheet.getMaxRows() || area.startColumn >= sheet.getMaxColumns())
    throw new UserError(t.notOneCell({ ref: text }));
  return { sheet, row: area.startRow, column: area.startColumn };
}

const placeOf = ({ sheet, row, column }: ReturnType<typeof cellOf>) => ({ sheetId: sheet.getSheetId(), row, column });

const numberOf = (value: unknown) => (typeof value === "number" ? value : (value ?? null) === null ? 0 : Number.NaN);

/** Finds the number and writes it into its cell. Throws on failure, without a change. */
export async function seekGoal(context: FileChangeContext, grid: GridTarget, request: GoalRequest): Promise<void> {
  const target = cellOf(grid, request.formulaCell);
  const changing = cellOf(grid, request.changingCell);
  const [result, input] = [target, changing].map(({ sheet, row, column }) => sheet.getRange(row, column));
  if (!result?.getFormula()) throw new UserError(t.needsFormula({ cell: request.formulaCell }));
  const start = numberOf(input?.getRawValue());
  if (!input || input.getFormula() || Number.isNaN(start))
    throw new UserError(t.needsNumber({ cell: request.changingCell }));

  const found = await runWorkbookTask(context, async ({ runtime, state, isCurrent }) => {
    if (!state?.formulaMode) throw new UserError(t.tooLarge());
    await settleLastEntry(runtime, state);
    if (!isCurrent()) throw new UserError(t.otherWorkbook());
    // The tries aren't written into the cell, since each would recalculate the whole workbook.
    const resultFor = numberFinder(runtime, state, placeOf(target), placeOf(changing));
    return solveFor(request.goal, start, async (x) => numberOf(resultFor(x)));
  });
  if (found === undefined) throw new UserError(t.notFound({ goal: request.goal }));
  input.setValue(found.x);
  const [value, comesTo] = [found.x, found.value].map((number) => Number(number.toPrecision(12)));
  const solution = { cell: cellAddress(changing.row, changing.column), value: value ?? 0 };
  const isMet = Math.abs(found.value - request.goal) < 0.001;
  context.setMessage(isMet ? t.found(solution) : t.foundNearest({ ...solution, result: comesTo ?? 0 }));
}
