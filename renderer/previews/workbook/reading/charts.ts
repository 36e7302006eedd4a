/** The charts of a sheet. Values that the file doesn't store in the chart are read from the cells. */
import { parseTheme, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { parseXml, XmlElement } from "../../../../ooxml/portable.ts";
import { readChartSpace } from "../../../../pptx-runtime/file/portable.ts";
import { EMU_PER_PX } from "../../../../shared/index.ts";
import type { VisualObject, WorkbookCellRecord, WorksheetMetadata } from "../../../../shared/workbook/index.ts";
import {
  boxOfAnchor,
  gridOf,
  type ReadableSheet,
  rowAttribute,
  shownText,
  type WorkbookParts,
  type WorkbookReading,
} from "../../../../xlsx-runtime/file/portable.ts";
import type { PreviewChart } from "../protocol.ts";
import type { AreaReader } from "./areas.ts";

const MAX_CHARTS = 100;
const MIN_SIDE = 160;
const MAX_SIDE = 1600;
/** Elements within these belong to the general drawing format, not to that of charts. */
const DRAWING_HOLDERS = new Set(["spPr", "txPr", "rich"]);

type Points = readonly (WorkbookCellRecord | undefined)[];
type PointsOf = (reference: string) => Points;

const element = (name: string, children: readonly XmlElement[], text = "", attributes: readonly string[] = []) =>
  new XmlElement(name, attributes, children, text, 0, 0);

function cacheOf(reference: XmlElement, points: Points, textOf: (cell: WorkbookCellRecord) => string): XmlElement {
  const isNumeric = points.every((cell) => cell === undefined || cell.value === null || typeof cell.value === "number");
  const filled = points.flatMap((cell, index) => {
    if (!cell || cell.value === null) return [];
    const text = isNumeric ? String(cell.value) : textOf(cell);
    return [element("c:pt", [element("c:v", [], text)], "", ["idx", String(index)])];
  });
  const count = element("c:ptCount", [], "", ["val", String(points.length)]);
  const kind = isNumeric ? "num" : "str";
  const formula = reference.children.filter(({ name }) => name === "c:f");
  return element(`c:${kind}Ref`, [...formula, element(`c:${kind}Cache`, [count, ...filled])]);
}

/** Gives all elements their usual prefixes, which not every program uses, and adds missing values to references. */
function prepared(
  source: XmlElement,
  pointsOf: PointsOf,
  textOf: (cell: WorkbookCellRecord) => string,
  inDrawing = false,
): XmlElement {
  const local = source.name.slice(source.name.indexOf(":") + 1);
  const prefix = inDrawing ? "a:" : "c:";
  const name = /^c\d+:/.test(source.name) ? source.name : prefix + local;
  const isDrawing = inDrawing || DRAWING_HOLDERS.has(local);
  const children = source.children.map((child) => prepared(child, pointsOf, textOf, isDrawing));
  const copy = new XmlElement(name, source.attrs().flat(), children, source.text, source.start, source.end);
  if (name !== "c:numRef" && name !== "c:strRef") return copy;
  const hasPoints = copy.children.some((cache) => cache.name.endsWith("Cache") && cache.child("c:pt"));
  return hasPoints ? copy : cacheOf(copy, pointsOf(copy.child("c:f")?.text ?? ""), textOf);
}

export class ChartReader {
  private readonly theme: ThemeModel | undefined;

  constructor(
    private readonly parts: WorkbookParts,
    workbookPath: string,
    private readonly areaOf: AreaReader,
    private readonly book: WorkbookReading["contents"],
  ) {
    const theme = parts.text(parts.linked(workbookPath, "theme")[0]);
    this.theme = theme ? parseTheme(theme) : undefined;
  }

  read(metadata: WorksheetMetadata, sheet: ReadableSheet): PreviewChart[] {
    const grid = gridOf(metadata, (row, name) => rowAttribute(sheet.xml, row, name));
    const side = (emu: number) => Math.min(Math.max(Math.round(emu / EMU_PER_PX), MIN_SIDE), MAX_SIDE);
    return this.book.visuals
      .filter(({ sheetId, kind }) => sheetId === metadata.id && kind === "chart")
      .slice(0, MAX_CHARTS)
      .flatMap((visual) => {
        const model = this.#model(visual, metadata.name);
        const { width, height } = boxOfAnchor(visual.anchor, grid);
        const name = visual.chart?.title || visual.name || "";
        return model ? [{ id: visual.id, name, width: side(width), height: side(height), model }] : [];
      });
  }

  #model({ chartPath }: VisualObject, sheetName: string) {
    const root = parseXml(this.parts.text(chartPath) ?? "").children[0];
    if (!root) return undefined;
    const textOf = (cell: WorkbookCellRecord) => shownText(cell, this.book);
    return readChartSpace(
      prepared(root, (reference) => this.areaOf(reference, sheetName), textOf),
      this.theme,
    );
  }
}
