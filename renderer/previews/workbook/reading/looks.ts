/** Converts cell formats to CSS. */
import { compact, getOrCreate, isOneOf } from "../../../../shared/index.ts";
import {
  areaContains,
  type BorderEdge,
  type CellScalar,
  type CellStyle,
  PLAIN_STYLE,
  type RichRun,
  type SheetTable,
  type WorkbookCellRecord,
} from "../../../../shared/workbook/index.ts";
import { numberColor } from "../../../../xlsx-runtime/numbers/index.ts";
import type { CellLook } from "../protocol.ts";
import type { Highlight } from "./conditional/formats.ts";

const PX_PER_PT = 4 / 3;
const INDENT = 9;

const EDGES: Readonly<Record<string, string>> = {
  medium: "2px solid",
  thick: "3px solid",
  double: "3px double",
  hair: "1px dotted",
  dotted: "1px dotted",
  dashed: "1px dashed",
  dashDot: "1px dashed",
  dashDotDot: "1px dashed",
  mediumDashed: "2px dashed",
  mediumDashDot: "2px dashed",
  mediumDashDotDot: "2px dashed",
  slantDashDot: "2px dashed",
};

const edge = (line: BorderEdge | undefined) => line && `${EDGES[line.style] ?? "1px solid"} ${line.color ?? "#000000"}`;

/** A file may contain any text as the name of a font, so it is escaped for CSS. */
const fontList = (name: string | undefined) => name && `"${name.replace(/["\\\n]/g, "")}", var(--ui-font)`;

function alignmentOf(style: CellStyle | undefined, value: CellScalar): CellLook["textAlign"] {
  const stated = style?.horizontalAlignment;
  if (isOneOf(stated, ["left", "center", "right", "justify"] as const)) return stated;
  if (stated === "centerContinuous" || stated === "distributed") return "center";
  if (typeof value === "number") return "right";
  return typeof value === "boolean" || (typeof value === "string" && /^#[A-Z0-9/]+[!?A]$/.test(value))
    ? "center"
    : undefined;
}

const ALIGNMENTS = [undefined, "left", "center", "right", "justify"] as const;

const VERTICAL = new Map<unknown, CellLook["alignItems"]>([
  ["top", "flex-start"],
  ["justify", "flex-start"],
  ["center", "center"],
  ["distributed", "center"],
]);

/** The format from a table's style, for cells without a fill or colour of their own. */
function tableLook(table: SheetTable, row: number, column: number): CellLook {
  const { range, headerRowCount, totalsRowCount = 0, showRowStripes } = table;
  const weight = (isBold: boolean | undefined) => (isBold ? "bold" : undefined);
  if (row < range.startRow + headerRowCount)
    return {
      backgroundColor: table.headerFill,
      color: table.headerFontColor,
      fontWeight: weight(table.headerBold),
    };
  if (row > range.endRow - totalsRowCount)
    return {
      backgroundColor: table.totalRowFill,
      color: table.totalRowFontColor,
      fontWeight: weight(table.totalRowBold),
    };
  const isEven = (row - range.startRow - headerRowCount) % 2 === 0;
  const stripe = showRowStripes ? (isEven ? table.stripeFill : table.secondRowStripeFill) : undefined;
  const [isFirst, isLast] = [column === range.startColumn, column === range.endColumn];
  return {
    backgroundColor:
      (isFirst && table.firstColumnFill) || (isLast && table.lastColumnFill) || stripe || table.wholeTableFill,
    color: (isFirst && table.firstColumnFontColor) || (isLast && table.lastColumnFontColor) || table.bodyFontColor,
    fontWeight: weight((isFirst && table.firstColumnBold) || (isLast && table.lastColumnBold)),
  };
}

const fontSize = (points: number | undefined) => points && Math.round(points * PX_PER_PT * 10) / 10;

const linesOf = ({ underline, strikethrough }: Pick<CellStyle, "underline" | "strikethrough">) =>
  [underline && "underline", strikethrough && "line-through"].filter(Boolean).join(" ") || undefined;

/** From this angle on, a text is drawn vertically, since cells are too narrow for slanted ones. */
const UPRIGHT = 45;
const STACKED = 255;

/** Cells cover the grid lines above them and to their left. A transparent border leaves these visible. */
const NO_LINE = "1px solid transparent";

/** For vertical texts, the horizontal alignment becomes a vertical one. Upward texts are rotated. */
const DOWN = { left: "flex-end", center: "center", right: "flex-start" } as const;
const UP = { left: "flex-start", center: "center", right: "flex-end" } as const;

function turnedLook(style: CellStyle): CellLook | undefined {
  const { textRotation = 0, verticalAlignment, horizontalAlignment } = style;
  const isUp = textRotation >= UPRIGHT && textRotation <= 90;
  const isDown = textRotation >= 90 + UPRIGHT;
  if (!isUp && !isDown) return undefined;
  const side = isOneOf(horizontalAlignment, ["center", "right"] as const) ? horizontalAlignment : "left";
  const isTop = verticalAlignment === "top";
  return compact({
    writingMode: "vertical-rl",
    textOrientation: textRotation === STACKED ? "upright" : undefined,
    textAlign: verticalAlignment === "center" ? "center" : isTop === isUp ? "right" : "left",
    alignItems: (isUp ? UP : DOWN)[side],
    ...(isUp && {
      rotate: "180deg",
      borderTop: edge(style.borderBottom) ?? "0",
      borderRight: edge(style.borderLeft) ?? NO_LINE,
      borderBottom: edge(style.borderTop) ?? NO_LINE,
      borderLeft: edge(style.borderRight) ?? "0",
    }),
  });
}

/** The format of a part of a text. Without a font of its own, it has that of the cell. */
function runLook({ size, family, color, vertAlign, ...flags }: RichRun): CellLook {
  const isPlain = !(size || family || color || vertAlign || flags.bold || flags.italic || linesOf(flags));
  return compact({
    color,
    fontFamily: fontList(family),
    fontSize: fontSize(size),
    fontWeight: isPlain ? undefined : flags.bold ? "bold" : "normal",
    fontStyle: isPlain ? undefined : flags.italic ? "italic" : "normal",
    textDecoration: linesOf(flags),
    verticalAlign: vertAlign && (vertAlign === "subscript" ? "sub" : "super"),
  });
}

function cellLook(style: CellStyle | undefined, value: CellScalar, color: string | undefined): CellLook {
  return compact({
    backgroundColor: style?.fillColor,
    color: color ?? (style?.fontColor === "#000000" ? undefined : style?.fontColor),
    fontFamily: fontList(style?.fontFamily),
    fontSize: fontSize(style?.fontSize),
    fontWeight: style?.bold ? "bold" : undefined,
    fontStyle: style?.italic ? "italic" : undefined,
    textDecoration: style && linesOf(style),
    textAlign: alignmentOf(style, value),
    alignItems: VERTICAL.get(style?.verticalAlignment),
    whiteSpace: style?.wrapText ? "pre-wrap" : undefined,
    overflow: style?.wrapText ? "clip" : undefined,
    paddingLeft: style?.indent ? style.indent * INDENT : undefined,
    borderTop: edge(style?.borderTop),
    borderRight: edge(style?.borderRight),
    borderBottom: edge(style?.borderBottom),
    borderLeft: edge(style?.borderLeft),
    ...(style && turnedLook(style)),
  });
}

/** A picture behind a cell's text: a bar, an icon or a sparkline. */
export interface CellPicture {
  /** The picture as a CSS value. */
  readonly image: string;
  readonly size: string;
  readonly position: string;
}

function picturesLook(pictures: readonly CellPicture[]): CellLook {
  const list = (part: (picture: CellPicture) => string) => pictures.map(part).join(", ");
  return {
    backgroundImage: list(({ image }) => image),
    backgroundSize: list(({ size }) => size),
    backgroundPosition: list(({ position }) => position),
  };
}

type LookedCell = Pick<WorkbookCellRecord, "row" | "column" | "value" | "styleIndex">;

/** The formats that occur in a workbook, each once. */
export class Looks {
  readonly list: CellLook[] = [];
  readonly #indexes = new Map<string, number>();
  /** The indexes by style and alignment, since a sheet has millions of cells, but few styles. */
  readonly #plain = new Map<number, number | undefined>();

  constructor(private readonly styles: readonly CellStyle[]) {}

  /** Undefined for a cell without a format. */
  indexOf(cell: LookedCell, tables: readonly SheetTable[], marks?: Highlight): number | undefined {
    const { row, column, value, styleIndex = 0 } = cell;
    const own = this.styles[styleIndex];
    const style = marks?.style ? { ...PLAIN_STYLE, ...own, ...marks.style } : own;
    const code = typeof value === "number" ? style?.numberFormat : undefined;
    const color = code && numberColor(code, Number(value));
    const table = tables.find(({ range }) => areaContains(range, row, column));
    if (table || color || marks)
      return this.#index({
        ...(table && tableLook(table, row, column)),
        ...cellLook(style, value, color),
        ...(marks?.fill && { backgroundColor: marks.fill }),
        ...(marks?.pictures?.length && picturesLook(marks.pictures)),
      });
    const key = styleIndex * ALIGNMENTS.length + ALIGNMENTS.indexOf(alignmentOf(style, value));
    if (!this.#plain.has(key)) this.#plain.set(key, this.#index(cellLook(style, value, undefined)));
    return this.#plain.get(key);
  }

  indexOfRun(run: RichRun): number | undefined {
    return this.#index(runLook(run));
  }

  #index(look: CellLook): number | undefined {
    const key = JSON.stringify(look);
    return key === "{}" ? undefined : getOrCreate(this.#indexes, key, () => this.list.push(look) - 1);
  }
}
