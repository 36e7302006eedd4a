/** New, changed and removed sparklines. */
import { parseCell, type SparklineGroup } from "../../../../shared/workbook/index.ts";
import { wordsFor } from "../../../ui-kit/index.ts";
import { namedSheets } from "../../grid/index.ts";
import { changeSparklines, pairSparklineCells, type ShownSparklineGroup } from "../../journal/index.ts";
import { isSheetProtected, protectionTexts } from "../../protection/index.ts";
import { setMessage, type ViewContext } from "../../view/index.ts";
import { commitChange } from "../editing/visual-changes.ts";
import { t } from "../texts.ts";
import { placedSparklines } from "./shown-sparklines.ts";

export interface SparklineForm {
  readonly type: SparklineGroup["type"];
  readonly color: string;
  readonly dataRef: string;
  readonly locationRef: string;
}

type Changes = Parameters<typeof changeSparklines>[2];

function record(view: ViewContext, sheetId: string, changes: Changes): void {
  const lazy = view.lazyWorkbookRef.current;
  if (lazy) commitChange(view, lazy, changeSparklines(lazy, sheetId, changes));
}

/**
 * Whether the sheet's protection forbids changes of sparklines. Shows a message in that case. Sparklines count as
 * cells, and not as objects.
 */
export function refusesSparklines({ lazyWorkbookRef }: ViewContext, sheetId: string): boolean {
  const isKept = isSheetProtected(lazyWorkbookRef.current, sheetId);
  if (isKept) setMessage(protectionTexts.sheetIsProtected());
  return isKept;
}

export function removeSparklines(view: ViewContext, sheetId: string, { type, cells }: ShownSparklineGroup): void {
  if (refusesSparklines(view, sheetId)) return;
  record(view, sheetId, [{ operation: "remove", type, cells: [...cells] }]);
}

/** Returns an error message if the ranges are invalid. */
export function setSparklines(
  view: ViewContext,
  form: SparklineForm,
  edited?: ShownSparklineGroup,
): string | undefined {
  const workbook = view.gridRef.current?.api.getActiveWorkbook();
  const lazy = view.lazyWorkbookRef.current;
  if (!workbook || !lazy) return t.appShapeNeedsFile();
  const sheets = namedSheets(workbook);
  try {
    const current = workbook.getActiveSheet();
    const pairing = pairSparklineCells(
      sheets,
      current.getSheetId(),
      form.dataRef.replace(/^=/, ""),
      form.locationRef.replace(/^=/, ""),
    );
    const { sheetId } = pairing;
    if (isSheetProtected(lazy, sheetId)) return protectionTexts.sheetIsProtected();
    const cells = [...pairing.cells];
    const kept = new Set(cells.map(({ cell }) => cell));
    const left = edited?.cells.filter(({ cell }) => !kept.has(cell)) ?? [];
    const isTaken = placedSparklines(lazy, sheetId).some(({ cell }) => kept.has(cell));
    record(view, sheetId, [
      ...(edited && left.length > 0 ? [{ operation: "remove" as const, type: edited.type, cells: left }] : []),
      {
        type: form.type,
        color: form.color,
        cells,
        ...((edited || isTaken) && { operation: "replace" as const }),
        ...(edited && { groupId: edited.id }),
      },
    ]);
    const [first, last] = [parseCell(cells[0]?.cell), parseCell(cells.at(-1)?.cell)];
    const place = workbook.getSheetBySheetId(sheetId);
    if (first && last && place) {
      if (sheetId !== current.getSheetId()) workbook.setActiveSheet(place);
      place.getRange(first.row, first.column, last.row - first.row + 1, last.column - first.column + 1).activate();
    }
    return undefined;
  } catch (error) {
    return wordsFor(error);
  }
}
