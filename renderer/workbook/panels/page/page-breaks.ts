/** Where a printed sheet starts a new page. A break is named by the row or column after it. */
import { IRenderManagerService, type IShapeProps, Shape, type UniverRenderingContext } from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { toCurrentIndex } from "../../formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import { type LazyWorkbook, type PageBreaks, sheetExtent } from "../../loader/index.ts";

/** Absent until the file's breaks have been read. */
export function effectivePageBreaks(state: LazyWorkbook, sheetId: string): PageBreaks | undefined {
  const { pageSetup, structuralOps, sheets } = state.editJournal;
  const edited = pageSetup.get(sheetId);
  const inFile = state.sheetPageBreaks.get(sheetId);
  if (!edited?.rowBreaks && !edited?.colBreaks && !inFile && !sheets.added.has(sheetId)) return undefined;
  const ops = structuralOps.get(sheetId) ?? [];
  const moved = (breaks: readonly number[], axis: "row" | "column") =>
    breaks.flatMap((index) => toCurrentIndex(ops, axis, index) || []);
  return {
    rowBreaks: edited?.rowBreaks ?? moved(inFile?.rowBreaks ?? [], "row"),
    colBreaks: edited?.colBreaks ?? moved(inFile?.colBreaks ?? [], "column"),
  };
}

const COLOR = "#1476ff";
/** Above the cells, and below the headers. */
const LAYER = 2;

class BreakLines extends Shape<IShapeProps> {
  readonly #paint: (context: UniverRenderingContext) => void;

  constructor(key: string, paint: (context: UniverRenderingContext) => void) {
    super(key, { left: 0, top: 0, width: Number.MAX_SAFE_INTEGER, height: Number.MAX_SAFE_INTEGER, evented: false });
    this.#paint = paint;
  }

  protected override _draw(context: UniverRenderingContext): void {
    this.#paint(context);
  }
}

let drawn = 0;

/** Answers what takes the lines away again. They are read anew at each painting, so they follow every change. */
export function drawPageBreakOverlay({ api, univer }: GridRuntime, sheet: FWorksheet, state: LazyWorkbook): () => void {
  const unitId = sheet.getWorkbook().getUnitId();
  const sheetId = sheet.getSheetId();
  const scene = univer.__getInjector().get(IRenderManagerService).getRenderById(unitId)?.scene;
  if (!scene) return () => {};
  const lines = new BreakLines(`page-break-${++drawn}`, (context) => {
    if (api.getActiveWorkbook()?.getActiveSheet().getSheetId() !== sheetId) return;
    const breaks = effectivePageBreaks(state, sheetId);
    const extent = sheetExtent(state, sheetId);
    if (!breaks) return;
    const lastRow = Math.min(extent?.rows ?? sheet.getMaxRows(), sheet.getMaxRows()) - 1;
    const lastColumn = Math.min(extent?.columns ?? sheet.getMaxColumns(), sheet.getMaxColumns()) - 1;
    const first = sheet.getRange(0, 0).getCellRect();
    const last = sheet.getRange(lastRow, lastColumn).getCellRect();
    context.save();
    context.strokeStyle = COLOR;
    context.lineWidth = 2;
    context.strokeRect(first.x, first.y, last.right - first.x, last.bottom - first.y);
    context.setLineDash([6, 4]);
    context.beginPath();
    for (const row of breaks.rowBreaks.filter((index) => index <= lastRow)) {
      const { y } = sheet.getRange(row, 0).getCellRect();
      context.moveTo(first.x, y);
      context.lineTo(last.right, y);
    }
    for (const column of breaks.colBreaks.filter((index) => index <= lastColumn)) {
      const { x } = sheet.getRange(0, column).getCellRect();
      context.moveTo(x, first.y);
      context.lineTo(x, last.bottom);
    }
    context.stroke();
    context.restore();
  });
  scene.addObject(lines, LAYER);
  scene.makeDirty();
  return () => {
    lines.dispose();
    scene.makeDirty();
  };
}
