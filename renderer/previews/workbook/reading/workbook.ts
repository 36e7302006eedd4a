/**
 * Converts a workbook to what the page shows: a grid for each sheet, or a single HTML document if there are drawings
 * over the cells.
 */
import { maxOf, sumOf } from "../../../../shared/index.ts";
import type { CellArea, SheetComment, VisualObject, WorksheetMetadata } from "../../../../shared/workbook/index.ts";
import { openPackage, type ReadableSheet, readWorkbook } from "../../../../xlsx-runtime/file/portable.ts";
import type { Drawer } from "../drawings/index.ts";
import type { PreviewSheet, WorkbookPreview, XlsxFile, XlsxPreview } from "../protocol.ts";
import { openArchive } from "./archive.ts";
import { type AreaReader, areaReader } from "./areas.ts";
import { BookCells } from "./book-cells.ts";
import { ChartReader } from "./charts.ts";
import type { Computing, SheetRange } from "./computing.ts";
import { ConditionalFormats, isComputed } from "./conditional/formats.ts";
import { RangeValues } from "./conditional/range-values.ts";
import { Looks } from "./looks.ts";
import { type PlacedMarks, SheetMarks } from "./marks.ts";
import { picturesInCells, pictureValues } from "./pictures-in-cells.ts";
import { previewSheet, type Reach } from "./sheet.ts";

const PICTURE_SIZE = { width: 400, height: 400 };

const SHORT_DATE = "yyyy/m/d";

/** Larger workbooks would block the page if they were shown as a document. */
const MAX_DOCUMENT = { cells: 10_000, rows: 2000, drawings: 400 } as const;
const MAX_DRAWINGS = 2000;
/** The limit for extending a sheet to a drawing that is far away from all cells. */
const MAX_DRAWN_REACH: Reach = { rows: 500, columns: 100 };

interface ListedSheet {
  readonly metadata: WorksheetMetadata;
  readonly sheet: ReadableSheet;
}

export type Settings = Pick<XlsxFile, "evaluates" | "title">;

/** A workbook that only has charts isn't shown as a document, since the grid shows them below the cells. */
function suitsDocument(sheets: readonly WorksheetMetadata[], visuals: readonly VisualObject[]): boolean {
  return (
    visuals.some(({ kind }) => kind !== "chart") &&
    visuals.length <= MAX_DOCUMENT.drawings &&
    sumOf(sheets.map(({ storedCellCount = 0 }) => storedCellCount)) <= MAX_DOCUMENT.cells &&
    sumOf(sheets.map(({ rowCount }) => rowCount)) <= MAX_DOCUMENT.rows
  );
}

/** The rows with formulas that have no result. */
function openRows(cells: BookCells, { metadata: { id, columnCount }, sheet }: ListedSheet): SheetRange[] {
  const found: SheetRange[] = [];
  let last: { -readonly [Key in keyof CellArea]: CellArea[Key] } | undefined;
  for (const { row, hasFormula } of sheet.xml.rows) {
    if (!hasFormula || cells.unfinished(sheet, row).length === 0) continue;
    if (last?.endRow === row - 1) last.endRow = row;
    else {
      last = { startRow: row, endRow: row, startColumn: 0, endColumn: columnCount - 1 };
      found.push({ sheetId: id, range: last });
    }
  }
  return found;
}

/** The engine takes a while to load, and most files have all results. */
async function startComputing(cells: BookCells, open: readonly SheetRange[]): Promise<Computing | undefined> {
  const { Computing } = await import("./computing.ts");
  try {
    return new Computing(cells, open);
  } catch (error) {
    console.warn("The workbook is shown without computing its formulas:", error);
    return undefined;
  }
}

function reachOf(visuals: readonly VisualObject[], from: Reach): Reach {
  const reach = (places: readonly number[], most: number, least: number) =>
    Math.max(least, Math.min(maxOf(places, -2) + 2, most));
  return {
    rows: reach(
      visuals.map(({ anchor }) => anchor.toRow),
      MAX_DRAWN_REACH.rows,
      from.rows,
    ),
    columns: reach(
      visuals.map(({ anchor }) => anchor.toColumn),
      MAX_DRAWN_REACH.columns,
      from.columns,
    ),
  };
}

export async function workbookPreview(bytes: Uint8Array, { evaluates, title }: Settings): Promise<XlsxPreview> {
  const opened = await openPackage(await openArchive(bytes));
  const reading = readWorkbook(opened, SHORT_DATE);
  const { contents: book, media } = reading;
  const cells = new BookCells(reading, evaluates);
  const all = book.sheets.flatMap((metadata) => {
    const sheet = reading.sheets.get(metadata.id);
    return sheet ? [{ metadata, sheet }] : [];
  });
  const open = evaluates ? all.flatMap((one) => openRows(cells, one)) : [];
  const hasRules = all.some(({ sheet }) => sheet.features.conditionalRules.some(isComputed));
  const conditions = evaluates && (hasRules || open.length > 0) ? await startComputing(cells, open) : undefined;
  const visible = all.filter(({ metadata }) => !metadata.hidden);
  const metadata = visible.map((one) => one.metadata);
  const visuals = book.visuals.filter(({ sheetId }) => metadata.some(({ id }) => id === sheetId));
  const isDocument = suitsDocument(metadata, visuals);

  const looks = new Looks(book.styles);
  const areaOf = areaReader(cells);
  const charts = new ChartReader(opened.parts, opened.workbookPath, areaOf, book);
  let loaded: Promise<Drawer> | undefined;
  const drawer = () => {
    loaded ??= import("../drawings/index.ts").then(({ Drawer }) => new Drawer(opened.parts));
    return loaded;
  };
  const sources = { areaOf, media, pictureValues: pictureValues(opened.parts, opened.workbookPath), drawer };
  const sheets: PreviewSheet[] = [];
  for (const { metadata, sheet } of visible) {
    const values = new RangeValues(cells, sheet);
    const ruled = { id: metadata.id, values, dxfStyles: book.dxfStyles, conditions };
    const formats = new ConditionalFormats(sheet.features.conditionalRules, ruled);
    const marks = new SheetMarks(formats, await placedMarks(metadata, sheet, sources), sheet.xml.extent);
    const over = visuals.filter(({ sheetId, kind }) => sheetId === metadata.id && (isDocument || kind !== "chart"));
    const source = { metadata, sheet, cells, book, looks, marks, reach: reachOf(over, marks.reach) };
    const shown = previewSheet({ ...source, charts: charts.read(metadata, sheet) });
    const drawings = over.length > 0 ? await (await drawer()).drawingsOf(shown, over.slice(0, MAX_DRAWINGS)) : [];
    sheets.push({ ...shown, drawings });
  }
  const active = visible.findIndex((one) => one.metadata === book.sheets[book.activeTab ?? 0]);
  const preview: WorkbookPreview = { mode: "workbook", sheets, activeSheet: Math.max(0, active), looks: looks.list };
  if (!isDocument) return preview;
  try {
    const { workbookToHtml } = await import("../document/index.ts");
    return { mode: "html", html: workbookToHtml(preview, title.trim() || "Excel") };
  } catch (error) {
    console.warn("The workbook is shown as a grid:", error);
    return preview;
  }
}

function noteOf({ row, column, author, text }: SheetComment): PlacedMarks {
  return { row, column, note: author && !text.startsWith(author) ? `${author}：${text}` : text };
}

interface MarkSources {
  readonly areaOf: AreaReader;
  /** The paths of pictures by their ids. */
  readonly media: ReadonlyMap<string, string>;
  /** The paths of pictures that are values of cells. */
  readonly pictureValues: ReadonlyMap<number, string>;
  /** Loads the module for drawings, which only workbooks with pictures need. */
  readonly drawer: () => Promise<Drawer>;
}

async function pictureMarks(metadata: WorksheetMetadata, sheet: ReadableSheet, sources: MarkSources) {
  const named = (metadata.cellImages ?? []).map(({ id, ...cell }) => ({ ...cell, path: sources.media.get(id) }));
  const marks: PlacedMarks[] = [];
  for (const { row, column, path } of [...named, ...picturesInCells(sheet, sources.pictureValues)]) {
    const { pictures } = await sources.drawer();
    const address = await pictures.addressOf(path, PICTURE_SIZE);
    if (!address) continue;
    const picture = { image: `url("${address}")`, size: "contain", position: "center" };
    marks.push({ row, column, pictures: [picture], hidesText: true });
  }
  return marks;
}

/** The marks of single cells: notes, sparklines and pictures. */
async function placedMarks(
  metadata: WorksheetMetadata,
  sheet: ReadableSheet,
  sources: MarkSources,
): Promise<PlacedMarks[]> {
  const sparklines =
    metadata.sparklines.length > 0 ? (await import("./sparklines.tsx")).sparklineMarks(metadata, sources.areaOf) : [];
  return [...metadata.comments.map(noteOf), ...sparklines, ...(await pictureMarks(metadata, sheet, sources))];
}
