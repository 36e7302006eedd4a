/** Boxes around the areas that a formula reads, and arrows between cells, on the grid's own canvas. */
import { IRenderManagerService, type IShapeProps, Shape, type UniverRenderingContext } from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea, CellPosition } from "../../../../shared/workbook/index.ts";
import type { GridRuntime } from "../../grid/runtime.ts";
import { arrowHead } from "./arrow-head.ts";
import "@univerjs/sheets-ui/facade";

export interface TraceArrow {
  readonly from: CellPosition;
  readonly to: CellPosition;
}

const COLOR = "#2f6fde";
const SHADE = "#2f6fde14";
/** Above the cells and the selection, and below the headers. */
const LAYER = 2;

/** Paints over the whole sheet, and takes no clicks. */
class TraceLayer extends Shape<IShapeProps> {
  readonly #paint: (context: UniverRenderingContext) => void;

  constructor(key: string, paint: (context: UniverRenderingContext) => void) {
    super(key, { left: 0, top: 0, width: Number.MAX_SAFE_INTEGER, height: Number.MAX_SAFE_INTEGER, evented: false });
    this.#paint = paint;
  }

  protected override _draw(context: UniverRenderingContext): void {
    this.#paint(context);
  }
}

/** Places are asked for at each painting, so the drawing follows when columns get wider. Answers what removes it. */
export function drawTraceOverlay(
  { api, univer }: GridRuntime,
  sheet: FWorksheet,
  arrows: readonly TraceArrow[],
  areas: readonly CellArea[],
  keyPrefix: string,
): () => void {
  const unitId = sheet.getWorkbook().getUnitId();
  const scene = univer.__getInjector().get(IRenderManagerService).getRenderById(unitId)?.scene;
  if (!scene) return () => {};
  const boxOf = (row: number, column: number) => sheet.getRange(row, column).getCellRect();
  const centerOf = ({ row, column }: CellPosition) => {
    const { x, y, width, height } = boxOf(row, column);
    return { x: x + width / 2, y: y + height / 2 };
  };
  const layer = new TraceLayer(`${keyPrefix}-traces`, (context) => {
    if (api.getActiveWorkbook()?.getActiveSheet().getSheetId() !== sheet.getSheetId()) return;
    context.save();
    context.strokeStyle = COLOR;
    context.lineWidth = 1.5;
    for (const { startRow, startColumn, endRow, endColumn } of areas) {
      const [first, last] = [boxOf(startRow, startColumn), boxOf(endRow, endColumn)];
      context.fillStyle = SHADE;
      context.fillRect(first.x, first.y, last.right - first.x, last.bottom - first.y);
      context.strokeRect(first.x, first.y, last.right - first.x, last.bottom - first.y);
    }
    context.fillStyle = COLOR;
    for (const { from, to } of arrows) {
      if (from.row !== to.row || from.column !== to.column) paintArrow(context, centerOf(from), centerOf(to));
    }
    context.restore();
  });
  scene.addObject(layer, LAYER);
  scene.makeDirty();
  return () => {
    layer.dispose();
    scene.makeDirty();
  };
}

type Center = ReturnType<typeof arrowHead>["base"];

function paintArrow(context: UniverRenderingContext, from: Center, to: Center): void {
  const { base, corners } = arrowHead({ x1: from.x, y1: from.y, x2: to.x, y2: to.y });
  context.beginPath();
  context.arc(from.x, from.y, 3, 0, 2 * Math.PI);
  context.fill();
  context.beginPath();
  context.moveTo(from.x, from.y);
  context.lineTo(base.x, base.y);
  context.stroke();
  context.beginPath();
  context.moveTo(to.x, to.y);
  for (const { x, y } of corners) context.lineTo(x, y);
  context.closePath();
  context.fill();
}
