/** Prepares the drawings of a sheet for display. */
import { clamp, compact, EMU_PER_PX, getOrCreate } from "../../../../shared/index.ts";
import type { DrawingAnchor, VisualObject } from "../../../../shared/workbook/index.ts";
import type { WorkbookParts } from "../../../../xlsx-runtime/file/portable.ts";
import type { Box, Drawing, MathPiece, PreviewSheet } from "../protocol.ts";
import { type Lines, modelOf, type SheetModel } from "../sheet-model.ts";
import { CHART_PIXEL_RATIO, paintChart } from "./chart-painting.ts";
import { equationsOf } from "./equations.ts";
import { canvasAddress, Pictures } from "./pictures.ts";

/** Limits an offset to the size of its cell. */
const placeIn = (lines: Lines, index: number, offset: number) =>
  lines.start(index) + clamp(offset / EMU_PER_PX, 0, lines.size(index));

const MAX_SIDE = 4000;

async function chartAddress({ id }: VisualObject, sheet: PreviewSheet, box: Box): Promise<string | undefined> {
  const chart = sheet.charts.find((one) => one.id === id);
  const [width, height] = [Math.min(box.width, MAX_SIDE), Math.min(box.height, MAX_SIDE)];
  if (!chart) return undefined;
  const canvas = new OffscreenCanvas(width * CHART_PIXEL_RATIO, height * CHART_PIXEL_RATIO);
  return paintChart(canvas, { width, height, model: chart.model }) ? canvasAddress(canvas) : undefined;
}

/** Reads and renders the drawings of a workbook. */
export class Drawer {
  readonly pictures: Pictures;
  readonly #equations = new Map<string, ReadonlyMap<number, MathPiece>>();

  constructor(private readonly parts: WorkbookParts) {
    this.pictures = new Pictures(parts);
  }

  /** The drawings from the back to the front. Those that can't be rendered are left out. */
  async drawingsOf(sheet: PreviewSheet, visuals: readonly VisualObject[]): Promise<Drawing[]> {
    const drawings: Drawing[] = [];
    for (const visual of visuals) {
      const drawing = await this.#draw(visual, sheet).catch((error) =>
        console.warn(`${visual.id} is left out:`, error),
      );
      if (drawing) drawings.push(drawing);
    }
    return drawings;
  }

  async #draw(visual: VisualObject, sheet: PreviewSheet): Promise<Drawing | undefined> {
    const box = boxOf(modelOf(sheet), visual.anchor, visual.rotation);
    const { width, height } = box;
    // Lines may have a width or height of zero.
    if (visual.kind === "shape" && width + height > 0)
      return compact({ kind: "shape", visual, box, equation: this.#equationOf(visual) });
    if (Math.min(width, height) < 1) return undefined;
    const address = await (visual.kind === "chart"
      ? chartAddress(visual, sheet, box)
      : this.pictures.addressOf(visual.mediaPath, box));
    return address ? { kind: "picture", visual, box, address } : undefined;
  }

  #equationOf({ drawingPath, drawingIndex = -1 }: VisualObject): MathPiece | undefined {
    if (!drawingPath) return undefined;
    const equations = getOrCreate(this.#equations, drawingPath, () => equationsOf(this.parts.root(drawingPath)));
    return equations.get(drawingIndex);
  }
}

/** The bounds of a drawing on the sheet, in pixels. */
function boxOf({ rows, columns }: SheetModel, anchor: DrawingAnchor, rotation = 0): Box {
  const left = placeIn(columns, anchor.fromColumn, anchor.fromColumnOffset);
  const top = placeIn(rows, anchor.fromRow, anchor.fromRowOffset);
  const width = Math.max(0, placeIn(columns, anchor.toColumn, anchor.toColumnOffset) - left);
  const height = Math.max(0, placeIn(rows, anchor.toRow, anchor.toRowOffset) - top);
  // If a drawing is rotated by about 90°, its anchor in the file has the bounds after the rotation.
  const turned = ((rotation % 180) + 180) % 180;
  if (turned < 45 || turned >= 135) return { left, top, width, height };
  return { left: left + (width - height) / 2, top: top + (height - width) / 2, width: height, height: width };
}
