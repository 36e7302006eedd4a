import { CommandType, ICommandService, IUndoRedoService } from "@univerjs/core";
import type { UniverRenderingContext } from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { cellArea } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, inReverse, paintOverSheet } from "../../grid/index.ts";
import type { LazyWorkbook, ViewContext } from "../../view/index.ts";
import { type Box, boxOfArea, readSurface, type SheetLines, sheetVisuals } from "../../visuals/index.ts";
import { areasToPrint, pageStarts, pagesOf, sectionsOf } from "./sheet-pages.ts";

const COLOR = "#1476ff";
const LIGHT_COLOR = "#1476ff80";

const QUIET_MS = 200;

interface PageMarks {
  readonly printed: readonly Box[];
  /** The breaks that the person has set, as boxes without a height or a width. */
  readonly wanted: readonly Box[];
  /** The breaks that follow from the size of the paper. */
  readonly automatic: readonly Box[];
}

export function pageMarks(sheet: FWorksheet, state: LazyWorkbook, view: ViewContext, lines: SheetLines): PageMarks {
  const areas = areasToPrint(sheet, state, sheetVisuals(view, sheet.getSheetId()), lines);
  const pages = pagesOf(sheet, state, areas);
  const marks = { printed: areas.map((area) => boxOfArea(lines, area)), wanted: [] as Box[], automatic: [] as Box[] };
  pages.areas.forEach((area, at) => {
    const box = marks.printed[at];
    if (!box) return;
    const rowBreaks = new Set(area.rowBreaks);
    for (const row of pageStarts(sheet, area, pages, sectionsOf(area)).slice(1))
      marks[rowBreaks.has(row) ? "wanted" : "automatic"].push({
        ...box,
        top: boxOfArea(lines, cellArea(row, 0)).top,
        height: 0,
      });
    for (const [column = 0] of area.columnPages.slice(1))
      marks[area.columnBreaks.includes(column) ? "wanted" : "automatic"].push({
        ...box,
        left: boxOfArea(lines, cellArea(0, column)).left,
        width: 0,
      });
  });
  return marks;
}

/** Draws only the visible lines: a long sheet has thousands of pages, and dashed lines are slow to draw. */
function strokeInSight(context: UniverRenderingContext, marks: readonly Box[]): void {
  const { d, f } = context.getTransform();
  const isInSight = ({ top, height }: Box) => (top + height) * d + f >= 0 && top * d + f <= context.canvas.height;
  context.beginPath();
  for (const mark of marks.filter(isInSight)) {
    context.moveTo(mark.left, mark.top);
    context.lineTo(mark.left + mark.width, mark.top + mark.height);
  }
  context.stroke();
}

/** Draws lines around the printed area and between its pages. Returns a function that removes them. */
export function drawPageBreakOverlay(
  runtime: GridRuntime,
  sheet: FWorksheet,
  state: LazyWorkbook,
  view: ViewContext,
): () => void {
  // Computing the breaks involves every row. So this is only done after a pause in changes, and not each time the sheet
  // is drawn.
  let marks: PageMarks | undefined;
  let repaint = () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  function renewSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(() => {
      marks = undefined;
      repaint();
    }, QUIET_MS);
  }
  const removeMarks = paintOverSheet(runtime, sheet, (context, paintAgain) => {
    repaint = paintAgain;
    const surface = readSurface(runtime);
    if (surface?.sheetId !== sheet.getSheetId()) return;
    marks ??= pageMarks(sheet, state, view, surface.lines);
    const { printed, wanted, automatic } = marks;
    const first = sheet.getRange(0, 0).getCellRect();
    context.translate(first.x, first.y);
    context.lineWidth = 2;
    context.strokeStyle = LIGHT_COLOR;
    context.setLineDash([2, 3]);
    strokeInSight(context, automatic);
    context.strokeStyle = COLOR;
    context.setLineDash([6, 4]);
    strokeInSight(context, wanted);
    context.setLineDash([]);
    for (const { left, top, width, height } of printed) context.strokeRect(left, top, width, height);
  });
  const injector = runtime.univer.__getInjector();
  const changes = injector.get(ICommandService).onCommandExecuted(({ type }) => {
    if (type === CommandType.MUTATION) renewSoon();
  });
  // Changes of the page setup and of objects aren't mutations of the grid, but they have an undo step.
  const history = injector.get(IUndoRedoService).undoRedoStatus$.subscribe(renewSoon);
  return inReverse([removeMarks, () => clearTimeout(timer), () => changes.dispose(), () => history.unsubscribe()]);
}
