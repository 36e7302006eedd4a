/** New charts over the selected cells. */
import { errorMessage } from "../../../../shared/index.ts";
import { areaAddress } from "../../../../shared/workbook/index.ts";
import { addedId, buildChartVisual } from "../../agents/index.ts";
import { readRangeValues } from "../../loader/index.ts";
import { dataAreaOf } from "../../ribbon/commands/data-range.ts";
import { runWorkbookTask, setMessage, type ViewCommandContext, type ViewContext } from "../../window/index.ts";
import { engine } from "../../window/untitled-workbook.ts";
import { addVisual } from "../editing/visual-changes.ts";
import { refreshVisuals, selectVisual } from "../layer/visual-store.ts";
import { CHART_NAMES, type ChartKind, t } from "../messages.ts";
import { openSheet } from "../new-visual.ts";
import { type RecommendedCharts, recommendCharts } from "./recommend-charts.ts";

function isChartKind(kind: string): kind is ChartKind {
  return Object.hasOwn(CHART_NAMES, kind);
}

/** The workbook that the page has of its own is changed by plans alone. */
export function insertChartThroughPlan(context: ViewContext, kind: string) {
  const sheet = context.gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();
  const range = sheet?.getActiveRange();
  if (!sheet || !range) return setMessage(t.appSelectDataRangeFirst());
  if (!isChartKind(kind)) return setMessage(t.appUnsupportedChartType({ kind }));
  try {
    const dataRange = range.getA1Notation();
    engine.apply(
      engine.plan({
        dslVersion: 1,
        transactionId: `ribbon-chart-${crypto.randomUUID()}`,
        baseRevision: engine.getSnapshot().revision,
        summary: `Insert ${kind} chart`,
        operations: [{ op: "add_chart", sheetId: sheet.getSheetId(), chartType: kind, dataRange }],
      }),
    );
    refreshVisuals();
    setMessage(t.appChartInsertedDemo());
  } catch (error) {
    setMessage(errorMessage(error) || t.appChartInsertFailed());
  }
}

/** A lone cell means the data around it, and whole columns what they hold. */
async function readSelection(context: ViewCommandContext) {
  const target = openSheet(context);
  const runtime = context.gridRef.current;
  if (!target || !runtime) {
    setMessage(t.appSelectDataRangeFirst());
    return undefined;
  }
  const area = dataAreaOf(target, context);
  const values = await readRangeValues(target.lazy, runtime, target.sheet.getSheetId(), areaAddress(area));
  return { ...target, area, values: values.map((row) => row.map((value) => value ?? null)) };
}

export async function insertChart(context: ViewCommandContext, kind: string): Promise<void> {
  if (!context.lazyWorkbookRef.current) return insertChartThroughPlan(context, kind);
  if (!isChartKind(kind)) return setMessage(t.appUnsupportedChartType({ kind }));
  try {
    await runWorkbookTask(context, async ({ isCurrent }) => {
      const read = await readSelection(context);
      if (!read || !isCurrent()) return;
      const { lazy, sheet, area, values } = read;
      const id = addedId("added-chart-", lazy.editJournal.visualAdds.length);
      const visual = buildChartVisual({
        id,
        sheetId: sheet.getSheetId(),
        sheetName: sheet.getSheetName(),
        chartType: kind,
        area,
        values,
      });
      if (!visual) return setMessage(t.appChartNeedsNumericColumn());
      addVisual(context, visual);
      selectVisual(id);
      setMessage(t.appChartInsertedDemo());
    });
  } catch (error) {
    setMessage(errorMessage(error) || t.appChartInsertFailed());
  }
}

/** Absent after it has said why there is nothing to recommend. */
export async function readRecommendedCharts(context: ViewCommandContext): Promise<RecommendedCharts | undefined> {
  try {
    const read = await readSelection(context);
    if (!read) return undefined;
    const recommended = recommendCharts(read.values);
    if (!recommended) setMessage(t.appChartNeedsNumericColumn());
    return recommended;
  } catch (error) {
    setMessage(errorMessage(error) || t.appChartNeedsNumericColumn());
    return undefined;
  }
}
