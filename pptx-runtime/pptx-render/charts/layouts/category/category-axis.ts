/** The category axis: its gridlines, its labels, and the groups of multi-level categories below them. */
import { D2R, type Point } from "../../../geometry/index.ts";
import type { ChartCanvas, LabelStyle } from "../../canvas.ts";
import { AXIS_COLOR } from "../../defaults.ts";
import { axisLabelStyle, showsLabels } from "../../elements/axes.ts";
import { CATEGORY_LABEL_DROP, CATEGORY_LINE_HEIGHT, fitCategoryLabels } from "./label-fitting.ts";
import { type CategoryPlot, crossingY } from "./plot.ts";
import { GROUP_BAND } from "./reserves.ts";
import { majorGridStroke, minorGridStroke } from "./strokes.ts";

/**
 * The grid is drawn even when the axis shows no labels. The groups are drawn only along with the
 * labels, since their row hangs below them.
 */
export function drawCategoryAxis(canvas: ChartCanvas, plot: CategoryPlot): void {
  drawGrid(canvas, plot);
  if (!showsLabels(canvas.model.catAxis)) return;
  drawLabels(canvas, plot);
  drawGroups(canvas, plot);
}

/** Major lines run between the slots, minor ones through their middles. */
function drawGrid(canvas: ChartCanvas, { wall, slots, slotWidth }: CategoryPlot): void {
  // The loop runs up to and including the far edge, so each kind of line needs its own guard: no
  // major line at slot 0, no minor line past the last slot. With 5 slots and a tickMarkSkip of 2
  // it visits 0, 2 and 4, giving major lines at edges 2 and 4 and minor ones in the middle of
  // slots 0, 2 and 4.
  const axis = canvas.model.catAxis;
  const [major, minor] = [majorGridStroke(canvas, axis), minorGridStroke(canvas, axis)];
  const bottom = wall.y + wall.h;
  for (let slot = 0; slot <= slots; slot += axis?.tickMarkSkip ?? 1) {
    const edge = wall.x + slot * slotWidth;
    const middle = edge + slotWidth / 2;
    if (major && slot > 0) canvas.gridLine([edge, wall.y], [edge, bottom], major);
    if (minor && slot < slots) canvas.gridLine([middle, wall.y], [middle, bottom], minor);
  }
}

function drawLabels(canvas: ChartCanvas, plot: CategoryPlot): void {
  const { catAxis, categories } = canvas.model;
  const style = { ...axisLabelStyle(canvas, catAxis), bold: catAxis?.labelBold };
  // Fitted anew, since a manual layout or a back wall changes the width for which room was kept.
  const fit = fitCategoryLabels(canvas, plot.rect.w);
  for (const [category, text] of categories.entries()) {
    // A tickLblSkip of 3 labels categories 0, 3 and 6. The fit still holds lines for the skipped
    // ones, so its lines are indexed by category and not by label drawn.
    if (category % (catAxis?.tickLblSkip ?? 1) !== 0) continue;
    const x = plot.xOf(category);
    if (fit.kind === "turned") drawTurnedLabel(canvas, text, [x, plot.rect.y + plot.rect.h], style, fit.rotationDeg);
    else drawLevelLabel(canvas, plot, fit.lines[category] ?? [], x, style);
  }
}

/** A rising text ends below its slot's middle, a falling one starts there. */
function drawTurnedLabel(canvas: ChartCanvas, text: string, foot: Point, style: LabelStyle, rotationDeg: number): void {
  const { fontSizePx } = style;
  // A negative angle rises, so the text's start is moved back along its own direction by its full
  // length to bring its end to the foot. At -45 degrees, a 40 px text in a 10 px font starts 33.3
  // px left of the foot and 29.8 px below it.
  const lead = rotationDeg < 0 ? canvas.measure(text, { fontSizePx }) : 0;
  const x = foot[0] - 0.5 * fontSizePx - lead * Math.cos(rotationDeg * D2R);
  const y = foot[1] + 0.15 * fontSizePx - lead * Math.sin(rotationDeg * D2R);
  canvas.label(text, [x, y], { ...style, rotationDeg });
}

function drawLevelLabel(
  canvas: ChartCanvas,
  plot: CategoryPlot,
  lines: readonly string[],
  x: number,
  style: LabelStyle,
): void {
  const { labelsAtZero } = plot.reserves;
  const base = labelsAtZero ? crossingY(plot) : plot.rect.y + plot.rect.h;
  const above = labelsAtZero && canvas.model.valAxis?.reversed;
  // Above the axis the block grows upwards: its last line stays 1.75 font sizes over the base
  // however many lines there are, so two lines sit at -2.95 and -1.75. Below the axis the first
  // line is the fixed one.
  const drop = above ? -(1.75 + CATEGORY_LINE_HEIGHT * (lines.length - 1)) : CATEGORY_LABEL_DROP;
  for (const [index, line] of lines.entries()) {
    canvas.label(line, [x, base + (drop + CATEGORY_LINE_HEIGHT * index) * style.fontSizePx], style, "middle");
  }
}

function drawGroups(canvas: ChartCanvas, { rect, slots, slotWidth, reserves }: CategoryPlot): void {
  const { catAxis, categoryGroups = [] } = canvas.model;
  const style = axisLabelStyle(canvas, catAxis);
  const bottom = rect.y + rect.h;
  const rowTop = bottom + reserves.categoryLabelHeight;
  const rowBottom = rowTop + GROUP_BAND * style.fontSizePx;
  // Boundaries count slots from the first category, so a reversed axis mirrors them: with 6 slots,
  // boundary 2 lies 4 slots from the left.
  const boundaryX = (boundary: number) => rect.x + (catAxis?.reversed ? slots - boundary : boundary) * slotWidth;
  for (const [index, { label, start }] of categoryGroups.entries()) {
    // A group reaches to the start of the next one and the last to the end of the axis, which
    // relies on the groups being in ascending order of start.
    const end = categoryGroups[index + 1]?.start ?? slots;
    canvas.label(label, [boundaryX((start + end) / 2), rowTop + 0.35 * style.fontSizePx], style, "middle");
    const x = boundaryX(start);
    // The divider starts at the plot's bottom edge and passes the category labels to the foot of
    // the group row. A group that starts at 0 gets none.
    if (start > 0) canvas.axisLine([x, bottom], [x, rowBottom], catAxis?.lineColor ?? AXIS_COLOR, 1);
  }
}
