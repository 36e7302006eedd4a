/** Creates the model of a workbook. Its formats come from the records, and its values and formulas from a parser. */
import type { WorkBook, WorkSheet } from "@e965/xlsx";
import { compact, readIfComplete, unlessEmpty } from "../../../../shared/index.ts";
import { type CalcSettings, type CustomProperty, type VbaProject, Workbook } from "../../../book/index.ts";
import { chartPart } from "./chart-parts.ts";
import { readChart } from "./chart-records.ts";
import { readGlobals } from "./globals.ts";
import { readPictures } from "./pictures.ts";
import { BIFF, Fields, recordsFrom } from "./records.ts";
import { type FilledSheet, fillSheet } from "./sheet.ts";

const MODES = ["manual", undefined, "autoNoTable"] as const;

const EMPTY: WorkSheet = {};

/** The custom properties. The parser also returns the predefined ones, which are left out. */
function customPropertiesOf({ Props, Custprops }: WorkBook): CustomProperty[] {
  return Object.entries(Custprops ?? {}).flatMap(([name, value]): CustomProperty[] => {
    if (Props && name in Props) return [];
    if (typeof value === "string") return [{ name, value: { type: "string", value } }];
    if (typeof value === "boolean") return [{ name, value: { type: "bool", value } }];
    return typeof value === "number" ? [{ name, value: { type: "r8", value } }] : [];
  });
}

export function modelOf(stream: Uint8Array, parsed: WorkBook, macros?: VbaProject): Workbook {
  const globals = readGlobals(stream);
  const pictures = readPictures(globals.drawingGroup);
  const workbook = new Workbook();
  workbook.date1904 = parsed.Workbook?.WBProps?.date1904 === true;
  const defaultFont = globals.fontAt(0);
  if (defaultFont) workbook.defaultFont = defaultFont;
  if (globals.codeName) workbook.codeName = globals.codeName;
  if (globals.isLocked) workbook.structureLock = compact({ passwordHash: globals.passwordHash });
  if (macros) workbook.vbaProject = macros;
  let lacksResults = false;
  const charts = globals.sheets.flatMap(({ name, state, start, isChart }) => {
    const sheet = workbook.addSheet(name, compact({ state }));
    const filled: FilledSheet = isChart
      ? { charts: [{ start }], lacksResults: false }
      : fillSheet(sheet, { stream, start }, parsed.Sheets[name] ?? EMPTY, globals, pictures);
    lacksResults ||= filled.lacksResults;
    // The records are released, since a large workbook would otherwise be in memory twice.
    delete parsed.Sheets[name];
    return filled.charts.map((chart) => ({ sheet, ...chart }));
  });
  // The charts copy values from cells, which may be on later sheets.
  for (const { sheet, start, corners } of charts) {
    const chart = readIfComplete(() => readChart(stream, start, globals));
    if (!chart) continue;
    const series = chart.plots.flatMap((plot) => plot.series);
    sheet.charts.push({ series, xml: chartPart(workbook, chart), ...corners });
    if (!corners) sheet._isChartSheet = true;
  }
  workbook.namedRanges.push(...globals.definedNames);
  workbook.setActiveSheet(globals.activeTab);
  const { Title, Subject, Author, Keywords, Comments, LastAuthor, Company, Category, CreatedDate } = parsed.Props ?? {};
  const starts = [0, ...globals.sheets.slice(0, 1).map(({ start }) => start)];
  const calculation = readCalculation(stream, starts, lacksResults);
  if (calculation) workbook.calcSettings = calculation;
  workbook.customProperties = customPropertiesOf(parsed);
  workbook.properties = compact({
    title: Title,
    subject: Subject,
    author: Author,
    keywords: Keywords,
    description: Comments,
    lastModifiedBy: LastAuthor,
    company: Company,
    category: Category,
    created: CreatedDate && new Date(CreatedDate),
  });
  return workbook;
}

/** The settings for calculation. They are stored in each sheet, before its rows. */
function readCalculation(
  stream: Uint8Array,
  starts: readonly number[],
  lacksResults: boolean,
): CalcSettings | undefined {
  const found = new Map<number, Fields>();
  for (const start of starts) {
    for (const { type, data } of recordsFrom(stream, start)) {
      if (type === BIFF.row) break;
      found.set(type, new Fields(data));
    }
  }
  return readIfComplete(() => {
    const calculatedBy = found.get(BIFF.calculatedBy)?.skip(4).u32() ?? 0;
    const iterates = found.get(BIFF.iterates)?.u16() === 1;
    return unlessEmpty({
      // Programs that don't calculate write zeros as results, and 0 as the id of the program that has calculated last.
      fullCalcOnLoad: calculatedBy === 0 || lacksResults || undefined,
      calcMode: MODES[found.get(BIFF.calculationMode)?.u16() ?? 1],
      ...(iterates &&
        compact({
          iterate: true,
          iterateCount: found.get(BIFF.iterationCount)?.u16(),
          iterateDelta: found.get(BIFF.iterationDelta)?.f64(),
        })),
      fullPrecision: found.get(BIFF.fullPrecision)?.u16() === 0 ? false : undefined,
    });
  });
}
