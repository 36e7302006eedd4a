/**
 * Copies, cuts and pastes charts, pictures and shapes. While one is selected, the commands don't apply to the selected
 * cells.
 */
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { IClipboardInterfaceService } from "@univerjs/ui";
import { isOneOf } from "../../../shared/index.ts";
import { ADDABLE_SHAPE_TYPES, cellArea, type VisualObject } from "../../../shared/workbook/index.ts";
import { asCopied, findVisual } from "../drawings/index.ts";
import { type GridRuntime, wrapMethod } from "../grid/index.ts";
import { type ClipboardCommand, runSheetClipboardCommand } from "../grid-extensions/index.ts";
import { setMessage, storedVisuals, type ViewContext } from "../view/index.ts";
import { scheduleChartSyncForChart } from "./data/chart-sync.ts";
import { addVisual, deleteVisual, refusesChange, restoreVisual } from "./editing/visual-changes.ts";
import { anchorOfBox, type Box, boxOfArea, boxOfVisual } from "./layer/placement.ts";
import { selectVisual, visualStore } from "./layer/visual-store.ts";
import { newVisualId, openSheet } from "./new-visual.ts";
import { findShownVisual } from "./shown-visuals.ts";
import { t } from "./texts.ts";

/** The object that was copied last. */
interface Copied {
  readonly size: Pick<Box, "width" | "height">;
  readonly workbookId: string | undefined;
  /** Identifies the object in the clipboard, whose content may have been replaced by another program. */
  readonly mark: string;
}

let copied: Copied | undefined;
const MARK = "data-workbook-object";
/** The offset in pixels of a copy from its original. */
const ASIDE = 20;

const workbookIdOf = ({ gridRef }: ViewContext) => gridRef.current?.api.getActiveWorkbook()?.getId();

const escaped = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");

async function takeVisual(context: ViewContext, visual: VisualObject, isCut: boolean): Promise<boolean> {
  const lazy = context.lazyWorkbookRef.current;
  const { surface } = visualStore.getState();
  const added = lazy && asCopied(lazy, visual);
  if (!added || !surface || !context.gridRef.current) {
    setMessage(t.objectNotCopied());
    return false;
  }
  if (isCut && refusesChange(context, visual)) return false;
  const mark = `${MARK}="${crypto.randomUUID()}"`;
  const { width, height } = boxOfVisual(surface.lines, visual);
  lazy.editJournal.clipboard.visual = added;
  copied = { size: { width, height }, workbookId: workbookIdOf(context), mark };
  const text =
    visual.chart?.title || visual.text || visual.name || t[visual.kind === "image" ? "picture" : visual.kind]();
  await context.gridRef.current.univer
    .__getInjector()
    .get(IClipboardInterfaceService)
    .write(text, `<span ${mark}>${escaped(text)}</span>`);
  if (isCut) deleteVisual(context, visual);
  return true;
}

/** Pastes the copied object at the selected cell, or next to the original if that is still selected. */
function placeCopied(context: ViewContext, { size }: Copied): void {
  const target = openSheet(context);
  const { surface, selectedId } = visualStore.getState();
  const visual = target?.lazy.editJournal.clipboard.visual;
  if (!target || !surface || !visual) return;
  const { lazy, sheet, row, column } = target;
  const source = storedVisuals(lazy).find(({ id }) => id === visual.copyOf);
  const { copyOf, ...own } = visual;
  const isText = copyOf !== undefined && visual.text && (visual.shapeType ?? "rect") === "rect";
  const looks = isText ? { ...own, name: "TextBox" } : own;
  // After the original was removed by a save, only shapes of the kinds that can be added are available.
  if (copyOf !== undefined && !source && !isOneOf(visual.shapeType ?? "rect", ADDABLE_SHAPE_TYPES)) {
    setMessage(t.objectNotCopied());
    return;
  }
  const selected = selectedId === undefined ? undefined : findShownVisual(context, selectedId);
  const { left, top } = selected ? boxOfVisual(surface.lines, selected) : { left: 0, top: 0 };
  const corner = selected ? { left: left + ASIDE, top: top + ASIDE } : boxOfArea(surface.lines, cellArea(row, column));
  const anchor = anchorOfBox(surface.lines, { ...corner, ...size });
  const sheetId = sheet.getSheetId();
  if (source?.sheetId === sheetId && !findVisual(lazy, source.id)) {
    restoreVisual(context, source, anchor);
    selectVisual(source.id);
    return;
  }
  const id = newVisualId(visual.kind === "chart" ? "added-chart-" : "added-shape-", lazy);
  addVisual(context, { ...looks, ...(source && { copyOf: source.id }), id, sheetId, anchor });
  selectVisual(id);
  // The chart's cells may have changed since it was copied.
  scheduleChartSyncForChart(context, lazy, id);
}

/** Copies, cuts or pastes the selected object, or else the selected cells. */
export async function runClipboardCommand(
  context: ViewContext,
  kind: ClipboardCommand,
  pasteType?: string,
): Promise<boolean> {
  const runtime = context.gridRef.current;
  const { selectedId } = visualStore.getState();
  const visual = selectedId === undefined ? undefined : findShownVisual(context, selectedId);
  if (visual && kind !== "paste") return takeVisual(context, visual, kind === "cut");
  return runtime ? runSheetClipboardCommand(runtime, kind, pasteType) : false;
}

/**
 * Pastes an object if the clipboard contains one. The clipboard can only be read once for each key press, so this uses
 * the content that the grid has read.
 */
export function followObjectPaste({ univer }: GridRuntime, context: ViewContext): void {
  wrapMethod(univer.__getInjector().get(ISheetClipboardService), "paste", (paste) => async (item, pasteType) => {
    const has = (type: string) => item.types.includes(type);
    const html = has("text/html") ? await (await item.getType("text/html")).text() : "";
    if (copied && html.includes(copied.mark) && copied.workbookId === workbookIdOf(context)) {
      placeCopied(context, copied);
      return true;
    }
    const isPicture = has("image/png") && !has("text/plain") && !html;
    if (visualStore.getState().selectedId === undefined || isPicture) return paste(item, pasteType);
    setMessage(t.appSelectCellFirst());
    return false;
  });
}
