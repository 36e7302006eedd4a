/** Describes the objects over the cells of a sheet: comments, charts, pictures, text boxes and embedded documents. */
import { inOneLine } from "../../../ooxml/index.ts";
import {
  areaAddress,
  type ChartSeries,
  cellAddress,
  type EmbeddedObject,
  type SheetComment,
  type VisualObject,
  type WorkbookFile,
  type WorksheetMetadata,
} from "../../../shared/workbook/index.ts";

interface Remark {
  readonly row: number;
  readonly text: string;
}

/** The descriptions of a sheet's objects, in the order of the rows where they begin. */
export function remarksOn(
  { visuals }: WorkbookFile,
  { id, comments, embeddedObjects = [] }: WorksheetMetadata,
): Remark[] {
  const drawn = visuals.filter(({ sheetId }) => sheetId === id);
  return [
    ...comments.flatMap((comment) => (comment.text.trim() ? { row: comment.row, text: commentText(comment) } : [])),
    ...drawn.flatMap((visual) => {
      const text = visualText(visual);
      return text ? [{ row: visual.anchor.fromRow, text }] : [];
    }),
    ...embeddedObjects.map((object) => ({ row: object.start?.row ?? 0, text: objectText(object) })),
  ].sort((a, b) => a.row - b.row);
}

/** Describes a comment. Notes begin with a line for the author's name, which is left out of the text. */
function commentText({ row, column, author, text }: SheetComment): string {
  const words = author && text.startsWith(`${author}:`) ? text.slice(author.length + 1) : text;
  return `[Comment at ${cellAddress(row, column)}${author.trim() && ` by ${author}`}: ${inOneLine(words)}]`;
}

function objectText({ program, start }: EmbeddedObject): string {
  return `[Embedded object${start ? ` at ${cellAddress(start.row, start.column)}` : ""}${program && `: ${program}`}]`;
}

function visualText({ kind, anchor, chart, text, paragraphs }: VisualObject): string | undefined {
  const { fromRow: startRow, fromColumn: startColumn, toRow: endRow, toColumn: endColumn } = anchor;
  const place = areaAddress({ startRow, startColumn, endRow, endColumn });
  if (chart) {
    const { title, chartTypes, axisTitles, series } = chart;
    const axes = [axisTitles?.category, axisTitles?.value].flatMap((axis) => (axis ? [inOneLine(axis)] : []));
    const name = `${title && `: ${inOneLine(title)}`} (${chartTypes.join(", ")})`;
    const parts = [...(axes.length > 0 ? [`axes: ${axes.join(", ")}`] : []), ...series.map(seriesText)];
    return `[Chart at ${place}${name}; ${parts.join("; ")}]`;
  }
  if (kind === "image") return `[Picture at ${place}]`;
  const words = paragraphs?.map(({ runs }) => runs.map((run) => run.text).join("")).join("\n") ?? text ?? "";
  return words.trim() ? `[Text box at ${place}: ${inOneLine(words)}]` : undefined;
}

/** Describes a series. If its values aren't in cells, they are part of the text. */
function seriesText({ name, valuesRef, values, categories }: ChartSeries): string {
  if (valuesRef) return `${name || "values"} from ${valuesRef.replaceAll("$", "")}`;
  return `${name || "values"}: ${values.map((value, at) => `${categories[at] ?? ""} ${value ?? ""}`.trim()).join(", ")}`;
}
