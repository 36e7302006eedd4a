/** Converts between positions on a sheet in EMU and cells. */
import { intOr, type XmlElement, xmlBoolean } from "../../../../ooxml/portable.ts";
import { clamp, EMU_PER_PT, EMU_PER_PX, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import {
  type DrawingAnchor,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  type WorksheetMetadata,
} from "../../../../shared/workbook/index.ts";
import { rowPosition, type SheetXml, TagCursor } from "../../package/index.ts";
import { finite } from "../attributes.ts";

const DIGIT_WIDTH = 7 * EMU_PER_PX;
const DEFAULT_COLUMN_CHARACTERS = 64 / 7;
const DEFAULT_ROW_POINTS = 15;
const MAX_OFFSET = 2 ** 40;

export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** The sizes of rows or columns. Their positions are only added up as far as necessary. */
class Axis {
  readonly #edges = [0];

  constructor(
    private readonly sizeOf: (index: number) => number,
    private readonly last: number,
  ) {}

  edge(index: number): number {
    const edges = this.#edges;
    while (edges.length <= index) edges.push((edges.at(-1) ?? 0) + Math.round(this.sizeOf(edges.length - 1)));
    return edges[index] ?? 0;
  }

  locate(place: number): [index: number, offset: number] {
    let low = 0;
    let high = 1;
    while (high <= this.last && this.edge(high) <= place) high = Math.min(high * 2, this.last + 1);
    while (high - low > 1) {
      const middle = (low + high) >>> 1;
      if (this.edge(middle) <= place) low = middle;
      else high = middle;
    }
    return [low, Math.round(clamp(place - this.edge(low), -MAX_OFFSET, MAX_OFFSET))];
  }
}

export interface Grid {
  readonly rows: Axis;
  readonly columns: Axis;
}

export function rowAttribute(xml: SheetXml, row: number, name: string): string | undefined {
  const span = xml.rows[rowPosition(xml, row)];
  const tag = span?.row === row ? new TagCursor(xml.bytes, span.start, span.end) : undefined;
  return tag?.next() ? tag.attr(name) : undefined;
}

export function gridOf(
  sheet: Pick<WorksheetMetadata, "columnWidths" | "defaultColumnWidth" | "defaultRowHeight">,
  attributeOf: (row: number, name: string) => string | undefined,
): Grid {
  const width = (column: number) => {
    const span = sheet.columnWidths.find((one) => column >= one.startColumn && column <= one.endColumn);
    return span?.hidden ? 0 : (span?.width ?? sheet.defaultColumnWidth ?? DEFAULT_COLUMN_CHARACTERS) * DIGIT_WIDTH;
  };
  const height = (row: number) => {
    if (xmlBoolean(attributeOf(row, "hidden"))) return 0;
    return (finite(attributeOf(row, "ht")) ?? sheet.defaultRowHeight ?? DEFAULT_ROW_POINTS) * EMU_PER_PT;
  };
  return { rows: new Axis(height, FORMULA_MAX_ROW), columns: new Axis(width, FORMULA_MAX_COLUMN) };
}

export function anchorOfBox({ x, y, width, height }: Box, { rows, columns }: Grid): DrawingAnchor {
  const [[fromRow, fromRowOffset], [toRow, toRowOffset]] = [rows.locate(y), rows.locate(y + height)];
  const [[fromColumn, fromColumnOffset], [toColumn, toColumnOffset]] = [columns.locate(x), columns.locate(x + width)];
  return { fromRow, fromColumn, fromRowOffset, fromColumnOffset, toRow, toColumn, toRowOffset, toColumnOffset };
}

export function boxOfAnchor(anchor: DrawingAnchor, { rows, columns }: Grid): Box {
  const x = columns.edge(anchor.fromColumn) + anchor.fromColumnOffset;
  const y = rows.edge(anchor.fromRow) + anchor.fromRowOffset;
  return {
    x,
    y,
    width: columns.edge(anchor.toColumn) + anchor.toColumnOffset - x,
    height: rows.edge(anchor.toRow) + anchor.toRowOffset - y,
  };
}

export function boxOf(corner: XmlElement | undefined, size: XmlElement | undefined): Box {
  return {
    x: corner?.int("x") ?? 0,
    y: corner?.int("y") ?? 0,
    width: size?.int("cx") ?? 0,
    height: size?.int("cy") ?? 0,
  };
}

/** Converts any of the three kinds of anchor to one with two cells. */
export function readAnchor(element: XmlElement, grid: Grid): DrawingAnchor {
  const value = (end: string, name: string, min: number, max: number) =>
    clamp(intOr(element.at(end, name)?.text, 0), min, max);
  const offset = (end: string, name: string) => value(end, name, -MAX_OFFSET, MAX_OFFSET);
  const stated = {
    fromRow: value("from", "row", 0, FORMULA_MAX_ROW),
    fromColumn: value("from", "col", 0, FORMULA_MAX_COLUMN),
    fromRowOffset: offset("from", "rowOff"),
    fromColumnOffset: offset("from", "colOff"),
    toRow: value("to", "row", 0, FORMULA_MAX_ROW),
    toColumn: value("to", "col", 0, FORMULA_MAX_COLUMN),
    toRowOffset: offset("to", "rowOff"),
    toColumnOffset: offset("to", "colOff"),
  };
  if (element.child("to")) return stated;
  const own = boxOf(element.child("pos"), element.child("ext"));
  if (!element.child("from")) return anchorOfBox(own, grid);
  const { x, y } = boxOfAnchor(stated, grid);
  const { toRow, toColumn, toRowOffset, toColumnOffset } = anchorOfBox({ ...own, x, y }, grid);
  // The cell may be hidden, but the drawing still belongs to it.
  return { ...stated, toRow, toColumn, toRowOffset, toColumnOffset };
}

/** The bounds of a frame with this size, rotated around the centre of `box`. */
export function rotatedBounds(box: Box, frameWidth: number, frameHeight: number, degrees: number): Box {
  const [cos, sin] = [
    Math.abs(Math.cos(degrees * RADIANS_PER_DEGREE)),
    Math.abs(Math.sin(degrees * RADIANS_PER_DEGREE)),
  ];
  const [width, height] = [frameWidth * cos + frameHeight * sin, frameWidth * sin + frameHeight * cos];
  return { x: box.x + (box.width - width) / 2, y: box.y + (box.height - height) / 2, width, height };
}

/**
 * Swaps width and height if the object is rotated by about 90°, since files then store the box with swapped
 * proportions.
 */
export function frameOfAnchorBox(box: Box, degrees = 0): Box {
  const turn = ((degrees % 180) + 180) % 180;
  return turn >= 45 && turn < 135 ? rotatedBounds(box, box.width, box.height, 90) : box;
}
