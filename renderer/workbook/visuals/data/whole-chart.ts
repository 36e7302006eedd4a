/** Converts between the single range for all data of a chart and the references of its series. */
import { wholeNumbers } from "../../../../shared/index.ts";
import {
  areaAround,
  areaHolds,
  boundedArea,
  type CellArea,
  isSameArea,
  parseArea,
  type VisualObject,
} from "../../../../shared/workbook/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import {
  absoluteReference,
  type ChartLayout,
  chartCells,
  formatsOf,
  kindOfChart,
  linesIn,
  selectedLines,
} from "../../drawings/index.ts";
import { endOf } from "../../grid/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { t } from "../texts.ts";
import { readBlock } from "./read-block.ts";
import { COMMA, locateSource, locateSources, readSource, type SourceCells } from "./source-cells.ts";

export interface SeriesCells {
  readonly name: string;
  /** The cells that hold the name. */
  readonly nameRef?: string | undefined;
  readonly valuesRef: string;
  readonly categoriesRef: string;
}

interface WholeChart extends ChartLayout {
  readonly sheetId: string;
  readonly areas: readonly CellArea[];
}

/** Transposes an area. */
const turned = ({ startRow, endRow, startColumn, endColumn }: CellArea): CellArea => ({
  startRow: startColumn,
  endRow: endColumn,
  startColumn: startRow,
  endColumn: endRow,
});

/** Joins adjacent columns into areas. */
function areasOf(columns: readonly number[], startRow: number, endRow: number): CellArea[] {
  const sorted = [...new Set(columns)].sort((a, b) => a - b);
  const starts = sorted.filter((column) => !sorted.includes(column - 1));
  return starts.map((startColumn, at) => {
    const endColumn = sorted.findLast((column) => column < (starts[at + 1] ?? Number.POSITIVE_INFINITY));
    return { startRow, endRow, startColumn, endColumn: endColumn ?? startColumn };
  });
}

type Located = Readonly<Record<"name" | "values" | "categories", SourceCells | undefined>>;

/**
 * The areas of a chart's data. Undefined if the series aren't adjacent, with their names above and the categories
 * before them.
 */
function wholeRunning(byRow: boolean, series: readonly Located[]): WholeChart | undefined {
  const areaOf = (source: SourceCells | undefined) => source && (byRow ? turned(source.area) : source.area);
  const [first] = series;
  const [values, categories] = [areaOf(first?.values), areaOf(first?.categories)];
  if (!first?.values || !values) return undefined;
  const { sheetId } = first.values;
  const { startRow, endRow } = values;
  const hasHeaderRow = series.some(({ name }) => name);
  const firstRow = Math.min(startRow, ...series.flatMap(({ name }) => areaOf(name)?.startRow ?? []));
  const isBeside = (area: CellArea) => area.startRow === startRow && area.endRow === endRow;
  const isLine = (area: CellArea) => area.startColumn === area.endColumn && isBeside(area);
  const fits = (one: Located) => {
    const [cells, name, labels] = [areaOf(one.values), areaOf(one.name), areaOf(one.categories)];
    const sources = [one.values, one.name, one.categories].filter((source) => source !== undefined);
    return (
      sources.every((source) => source.sheetId === sheetId && !source.isGrowing) &&
      cells &&
      isLine(cells) &&
      (labels && categories
        ? isSameArea(labels, categories) && isBeside(labels) && labels.endColumn < cells.startColumn
        : labels === categories) &&
      (!name || isSameArea(name, { ...cells, startRow: firstRow, endRow: startRow - 1 }))
    );
  };
  if (!series.every(fits)) return undefined;
  const columns = [categories, ...series.map((one) => areaOf(one.values))].flatMap((area) =>
    area ? wholeNumbers(area.startColumn, area.endColumn) : [],
  );
  const areas = areasOf(columns, firstRow, endRow);
  return {
    sheetId,
    areas: byRow ? areas.map(turned) : areas,
    byRow,
    hasHeaderRow,
    hasCategoryColumn: categories !== undefined,
  };
}

function wholeChart(view: ViewContext, series: readonly SeriesCells[]): WholeChart | undefined {
  const located = series.map(({ nameRef, valuesRef, categoriesRef }) => ({
    name: locateSource(view, nameRef),
    values: locateSource(view, valuesRef),
    categories: locateSource(view, categoriesRef),
  }));
  return wholeRunning(false, located) ?? wholeRunning(true, located);
}

const sheetOf = ({ gridRef }: ViewContext, sheetId: string) =>
  gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(sheetId) ?? undefined;

/** The range that contains all series. Empty if they don't form a single one. */
export function wholeRange(view: ViewContext, series: readonly SeriesCells[]): string {
  const whole = wholeChart(view, series);
  const sheet = whole && sheetOf(view, whole.sheetId);
  return sheet ? whole.areas.map((area) => absoluteReference(sheet.getSheetName(), area)).join(",") : "";
}

/** Adds the sheet's name to a range that was typed without one. Files require it, even for defined names. */
export function withSheet(view: ViewContext, typed: string, sheetId: string): string {
  const reference = typed.trim().replaceAll("：", ":");
  if (reference.includes("!")) return reference;
  const area = parseArea(reference);
  const source = area ? { sheetId, area } : locateSource(view, reference);
  const sheet = source && view.gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(source.sheetId);
  return sheet ? absoluteReference(sheet.getSheetName(), source.area) : reference;
}

function locateAreas(view: ViewContext, { sheetId }: VisualObject, range: string) {
  const sources = range.split(COMMA).map((part) => locateSource(view, withSheet(view, part, sheetId)));
  const sheet = sources[0] && sheetOf(view, sources[0].sheetId);
  const end = sheet && endOf(sheet);
  const areas = sources.flatMap((source) =>
    end && source?.sheetId === sheet.getSheetId() ? boundedArea(source.area, end.row + 1, end.column + 1) : [],
  );
  const selected = selectedLines(areas);
  if (!sheet || areas.length < sources.length) throw new UserError(t.rangeUnreadable({ range }));
  if (areas.length > 1 && !selected) throw new UserError(t.rangesApart());
  return { sheet, areas, selected };
}

/** The areas of the single series. All cells of a chart may be too many for a single request. */
function linesOf(area: CellArea): CellArea[] {
  return linesIn(area, area.endRow - area.startRow < area.endColumn - area.startColumn);
}

/**
 * The series for a range. `was` is the earlier series that begins in the same cell, and whose other settings are kept.
 */
export async function seriesInRange<Series extends SeriesCells>(
  view: ViewContext,
  visual: VisualObject,
  range: string,
  before: readonly Series[],
): Promise<(SeriesCells & { readonly was: Series | undefined })[]> {
  const lazy = view.lazyWorkbookRef.current;
  const { sheet, areas, selected } = locateAreas(view, visual, range);
  const sheetId = sheet.getSheetId();
  const block = lazy
    ? await readBlock(areas.flatMap(linesOf), selected, (area) => readSource(view, lazy, { sheetId, area }))
    : undefined;
  const whole = wholeChart(view, before);
  const old = whole?.sheetId === sheetId ? whole.areas.reduce(areaAround) : undefined;
  const data =
    block &&
    chartCells(block, {
      isScatter: visual.chart !== undefined && kindOfChart(visual.chart) === "scatter",
      formatAt: formatsOf(sheet),
      date1904: lazy?.file.date1904,
      ...(whole && old && { known: layoutAfter(whole, old, block.area) }),
    });
  if (!data) throw new UserError(t.appChartNeedsNumericColumn());
  const name = sheet.getSheetName();
  const located = before.map((series) => ({ series, source: locateSources(view, series.valuesRef)[0] }));
  return data.series.map((one) => {
    const [{ startRow, startColumn } = block.area] = one.cells;
    const was = located.find(
      ({ source }) =>
        source?.sheetId === sheetId && source.area.startRow === startRow && source.area.startColumn === startColumn,
    )?.series;
    // The person has typed this name, so it is kept.
    const keepsName = was && was.nameRef === undefined && (!one.header || whole?.hasHeaderRow);
    return {
      ...(keepsName
        ? { name: was.name }
        : { name: one.name, nameRef: one.header && absoluteReference(name, one.header) }),
      valuesRef: absoluteReference(name, ...one.cells),
      categoriesRef: data.hasCategoryColumn ? absoluteReference(name, ...data.labels) : "",
      was,
    };
  });
}

/** The series stay in rows or columns as before, even if the new range has another shape. */
function layoutAfter(whole: WholeChart, old: CellArea, area: CellArea): Partial<ChartLayout> {
  if (!areaHolds(old, area) && !areaHolds(area, old)) return {};
  const { byRow, hasHeaderRow, hasCategoryColumn } = whole;
  const hasSameStart = old.startRow === area.startRow && old.startColumn === area.startColumn;
  return { byRow, ...(hasSameStart && { hasHeaderRow, hasCategoryColumn }) };
}
