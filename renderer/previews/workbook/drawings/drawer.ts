/** Makes the drawings of a sheet ready to be shown. */
import { compact, getOrCreate } from "../../../../shared/index.ts";
import type { VisualObject } from "../../../../shared/workbook/index.ts";
import type { WorkbookParts } from "../../../../xlsx-runtime/file/portable.ts";
import type { Box, Drawing, MathPiece, PreviewSheet } from "../protocol.ts";
import { modelOf } from "../sheet-model.ts";
import { CHART_PIXEL_RATIO, paintChart } from "./chart-painting.ts";
import { equationsOf } from "./equations.ts";
import { canvasAddress, Pictures } from "./pictures.ts";
import { boxOf } from "./placing.ts";

const MAX_SIDE = 4000;

async function chartAddress({ id }: VisualObject, sheet: PreviewSheet, box: Box): Promise<string | undefined> {
  const chart = sheet.charts.find((one) => one.id === id);
  const [width, height] = [Math.min(box.width, MAX_SIDE), Math.min(box.height, MAX_SIDE)];
  if (!chart) return undefined;
  const canvas = new OffscreenCanvas(width * CHART_PIXEL_RATIO, height * CHART_PIXEL_RATIO);
  return paintChart(canvas, { width, height, model: chart.model }) ? canvasAddress(canvas) : undefined;
}

/** What a workbook's drawings are read with. */
export class Drawer {
  readonly pictures: Pictures;
  readonly #equations = new Map<string, ReadonlyMap<number, MathPiece>>();

  constructor(private readonly parts: WorkbookParts) {
    this.pictures = new Pictures(parts);
  }

  /** In the order in which they lie over each other. One that can't be drawn is no reason to show none. */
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
    // A line may have no width or no height.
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
