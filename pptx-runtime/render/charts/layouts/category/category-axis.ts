/** The category axis: its gridlines, its labels, and the groups of multi-level categories below them. */
import type { ChartCanvas, GridStroke } from "../../canvas.ts";
import { axisLabelStyle, axisStroke, GROUP_BAND, showsLabels } from "../../elements/axes.ts";
import { CATEGORY_LABEL_DROP, CATEGORY_LINE_HEIGHT, drawFittedLabels } from "../../elements/category-labels.ts";
import { majorGridStroke, minorGridStroke } from "../../elements/grid-strokes.ts";
import { drawDataTable } from "./data-table.ts";
import { type CategoryPlot, crossingY } from "./plot.ts";

export function drawCategoryAxis(canvas: ChartCanvas, plot: CategoryPlot): void {
  drawGrid(canvas, plot);
  const { dataTable } = canvas.model;
  if (dataTable) {
    drawDataTable(canvas, dataTable, plot);
    return;
  }
  if (!showsLabels(canvas.model.catAxis)) return;
  drawLabels(canvas, plot);
  drawGroups(canvas, plot);
}

/** Draws the gridlines of the category axis: major ones between the slots, minor ones in the middle of them. */
function drawGrid(canvas: ChartCanvas, { rect, wall, marks, markX }: CategoryPlot): void {
  const axis = canvas.model.catAxis;
  const [major, minor] = [majorGridStroke(canvas, axis), minorGridStroke(canvas, axis)];
  const line = (x: number, stroke: GridStroke) =>
    canvas.gridLine([x + wall.x - rect.x, wall.y], [x + wall.x - rect.x, wall.y + wall.h], stroke);
  for (const [at, mark] of marks.entries()) {
    const next = marks[at + 1];
    if (major && mark > 0) line(markX(mark), major);
    if (minor && next !== undefined) line(markX((mark + next) / 2), minor);
  }
}

function drawLabels(canvas: ChartCanvas, plot: CategoryPlot): void {
  const { catAxis, valAxis } = canvas.model;
  const style = axisLabelStyle(canvas, catAxis);
  const fit = plot.labels;
  const inside = plot.reserves.labelsInside && fit.kind === "level";
  const onTop = plot.reserves.labelsOnTop && fit.kind === "level";
  const edge = onTop ? plot.rect.y - fit.height : plot.rect.y + plot.rect.h;
  const y = inside ? crossingY(plot) : edge;
  const drop = (lineCount: number) =>
    inside && valAxis?.reversed ? -(1.75 + CATEGORY_LINE_HEIGHT * (lineCount - 1)) : CATEGORY_LABEL_DROP;
  drawFittedLabels(canvas, fit, style, (place) => [plot.labelX(place), y], drop);
}

function drawGroups(canvas: ChartCanvas, { rect, slots, slotWidth, firstSlot, reserves }: CategoryPlot): void {
  const { catAxis, categoryGroups = [] } = canvas.model;
  const style = axisLabelStyle(canvas, catAxis);
  const bottom = rect.y + rect.h;
  const band = GROUP_BAND * style.fontSizePx;
  const stroke = axisStroke(canvas, catAxis);
  const boundaryX = (boundary: number) => firstSlot + (catAxis?.reversed ? slots - boundary : boundary) * slotWidth;
  for (const [level, groups] of categoryGroups.entries()) {
    const rowTop = bottom + reserves.categoryLabelHeight + level * band;
    for (const [index, { label, start }] of groups.entries()) {
      const end = groups[index + 1]?.start ?? slots;
      canvas.label(label, [boundaryX((start + end) / 2), rowTop + 0.35 * style.fontSizePx], style, "middle");
      const x = boundaryX(start);
      if (start > 0 && stroke) canvas.axisLine([x, bottom], [x, rowTop + band], stroke.color, 1);
    }
  }
}
