/** Opens the editor of an object after a double click. */
import type { VisualObject } from "../../../../shared/workbook/index.ts";
import { showDialog } from "../../../ui-kit/index.ts";
import { isRoundKind, kindOfChart, ownVisual } from "../../drawings/index.ts";
import { setMessage, view } from "../../view/index.ts";
import { type ChartElement, typeInVisual } from "../layer/visual-store.ts";
import { t } from "../texts.ts";
import { ChartDataDialog } from "./chart-data-dialog.tsx";
import { ChartFormatDialog } from "./chart-format-dialog.tsx";
import { ChartTitleDialog, ShapeDialog, type TitleTarget } from "./text-dialogs.tsx";
import { refusesChange } from "./visual-changes.ts";

export function openChartFormat(visual: VisualObject): void {
  void showDialog((close) => <ChartFormatDialog visual={visual} onClose={() => close()} />);
}

export function openChartData(visual: VisualObject): void {
  void showDialog((close) => <ChartDataDialog visual={visual} onClose={() => close()} />);
}

export function openChartTitle(visual: VisualObject, target: TitleTarget): void {
  if (visual.chart && target !== "title" && isRoundKind(kindOfChart(visual.chart))) return;
  void showDialog((close) => <ChartTitleDialog visual={visual} target={target} onClose={() => close()} />);
}

/** Whether a shape can be edited. Shows a message if it can't, such as a member of a group. */
function mayEditShape(visual: VisualObject): boolean {
  const lazy = view.lazyWorkbookRef.current;
  if (!lazy) return false;
  const isOfFile = visual.drawingPath !== undefined && !isLine(visual);
  if (isOfFile || ownVisual(lazy, visual)) return true;
  setMessage(t.appShapeNotEditable({ id: visual.name ?? visual.id }));
  return false;
}

/** Whether a shape is a line or connector, which has no text. */
const isLine = ({ shapeType = "" }: VisualObject) => /^line|Connector/.test(shapeType);

export function openShapeDialog(visual: VisualObject): void {
  if (mayEditShape(visual)) void showDialog((close) => <ShapeDialog visual={visual} onClose={() => close()} />);
}

export function openVisualEditor(visual: VisualObject, element?: ChartElement): void {
  if (refusesChange(view, visual)) return;
  if (visual.kind === "chart") {
    if (element?.kind === "title") openChartTitle(visual, "title");
    else openChartFormat(visual);
  } else if (visual.kind === "shape") {
    if (isLine(visual)) openShapeDialog(visual);
    else if (mayEditShape(visual)) typeInVisual(visual.id);
  }
}

export const takesText = (visual: VisualObject) => visual.kind === "shape" && !isLine(visual);

/** Starts editing a selected shape's text with the character that was typed. */
export function typeInShape(visual: VisualObject, typed: string): void {
  if (!refusesChange(view, visual) && mayEditShape(visual)) typeInVisual(visual.id, { typed });
}
