/** Cell formats as the CSS with which the page draws them. */
import { formatColor } from "numfmt";
import { compact, getOrCreate, isOneOf } from "../../../../shared/index.ts";
import {
  areaContains,
  type BorderEdge,
  type CellScalar,
  type CellStyle,
  type SheetTable,
  type WorkbookCellRecord,
} from "../../../../shared/workbook/index.ts";
import type { CellLook } from "../protocol.ts";

const PX_PER_PT = 4 / 3;
const INDENT = 9;
const COLOR_TAG = /\[\s*(?:black|blue|cyan|green|magenta|red|white|yellow|color\s*\d+)\s*\]/i;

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

/** A file may name anything as a font, and the page puts it into CSS. */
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

/** What a table's style gives the cells that have no fill or colour of their own. */
function tableLook(table: SheetTable, row: number, column: number): CellLook {
  const { range, headerRowCount, totalsRowCount = 0, showRowStripes } = table;
  if (row < range.startRow + headerRowCount)
    return { backgroundColor: table.headerFill, color: table.headerFontColor, fontWeight: "bold" };
  if (row > range.endRow - totalsRowCount)
    return { backgroundColor: table.totalRowFill, color: table.totalRowFontColor, fontWeight: "bold" };
  const isEven = (row - range.startRow - headerRowCount) % 2 === 0;
  const stripe = showRowStripes ? (isEven ? table.stripeFill : table.secondRowStripeFill) : undefined;
  const side =
    column === range.startColumn
      ? table.firstColumnFill
      : column === range.endColumn
        ? table.lastColumnFill
        : undefined;
  return { backgroundColor: side ?? stripe ?? table.wholeTableFill, color: table.bodyFontColor };
}

function cellLook(style: CellStyle | undefined, value: CellScalar, color: string | undefined): CellLook {
  const lines = [style?.underline && "underline", style?.strikethrough && "line-through"].filter(Boolean).join(" ");
  return compact({
    backgroundColor: style?.fillColor,
    color: color ?? (style?.fontColor === "#000000" ? undefined : style?.fontColor),
    fontFamily: fontList(style?.fontFamily),
    fontSize: style?.fontSize && Math.round(style.fontSize * PX_PER_PT * 10) / 10,
    fontWeight: style?.bold ? "bold" : undefined,
    fontStyle: style?.italic ? "italic" : undefined,
    textDecoration: lines || undefined,
    textAlign: alignmentOf(style, value),
    alignItems: VERTICAL.get(style?.verticalAlignment),
    whiteSpace: style?.wrapText ? "pre-wrap" : undefined,
    paddingLeft: style?.indent ? style.indent * INDENT : undefined,
    borderTop: edge(style?.borderTop),
    borderRight: edge(style?.borderRight),
    borderBottom: edge(style?.borderBottom),
    borderLeft: edge(style?.borderLeft),
  });
}

type LookedCell = Pick<WorkbookCellRecord, "row" | "column" | "value" | "styleIndex">;

/** The looks that a workbook's cells really have, each once. */
export class Looks {
  readonly list: CellLook[] = [];
  readonly #indexes = new Map<string, number>();
  /** By style and alignment, since a sheet has millions of cells and few styles. */
  readonly #plain = new Map<number, number | undefined>();

  constructor(private readonly styles: readonly CellStyle[]) {}

  /** Absent for a plain cell. */
  indexOf(cell: LookedCell, tables: readonly SheetTable[]): number | undefined {
    const { row, column, value, styleIndex = 0 } = cell;
    const style = this.styles[styleIndex];
    const code = typeof value === "number" ? style?.numberFormat : undefined;
    const color = code && COLOR_TAG.test(code) ? colorFrom(code, Number(value)) : undefined;
    const table = tables.find(({ range }) => areaContains(range, row, column));
    if (table || color)
      return this.#index({ ...(table && tableLook(table, row, column)), ...cellLook(style, value, color) });
    const key = styleIndex * ALIGNMENTS.length + ALIGNMENTS.indexOf(alignmentOf(style, value));
    if (!this.#plain.has(key)) this.#plain.set(key, this.#index(cellLook(style, value, undefined)));
    return this.#plain.get(key);
  }

  #index(look: CellLook): number | undefined {
    const key = JSON.stringify(look);
    return key === "{}" ? undefined : getOrCreate(this.#indexes, key, () => this.list.push(look) - 1);
  }
}

function colorFrom(code: string, value: number): string | undefined {
  try {
    const color = formatColor(code, value);
    return typeof color === "string" ? color : undefined;
  } catch {
    return undefined;
  }
}
