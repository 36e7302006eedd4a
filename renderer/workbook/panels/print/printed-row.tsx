/** A row of a sheet as it is printed, on one of the pages across. */
import {
  CellValueType,
  DataValidationType,
  HorizontalAlign,
  type IBorderData,
  type IBorderStyleData,
  type IStyleData,
  type Nullable,
  VerticalAlign,
  type Worksheet,
} from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { sumOf } from "../../../../shared/index.ts";
import { type CellArea, cellArea } from "../../../../shared/workbook/index.ts";
import { contentsOf } from "../../grid/index.ts";
import { asDrawn } from "../../numbers/index.ts";
import { type Box, boxOfArea, type SheetLines } from "../../visuals/index.ts";
import { cellCss } from "./cell-css.ts";
import { Diagonals, hasDiagonals, isTurned, OverCell, type WholeCell } from "./over-cell.tsx";
import { CellText, reachesRight, roomBelow, type StyledCell } from "./printed-cell.tsx";
import type { PrintedObject } from "./printed-objects.tsx";
import { ruleMarksCss } from "./rule-marks.ts";
import type { PrintedArea } from "./sheet-pages.ts";

export interface SheetContents {
  readonly sheet: FWorksheet;
  readonly lines: SheetLines;
  readonly objects: readonly PrintedObject[];
  readonly gridlines: boolean;
  readonly headings: boolean;
  /** The height of a page between its margins. */
  readonly pageHeight: number;
}

export type AreaProps = SheetContents & PrintedArea;

export interface ObjectOnPage {
  readonly object: PrintedObject;
  /** The part of the object that is on this page. */
  readonly part: Box;
  /** True when the rest of the object is on pages below. */
  readonly isCut: boolean;
}

/**
 * The columns of a row whose cells are drawn. A merged cell is drawn in its first column on this page. If the repeated
 * titles contain a part of it, it is drawn again after these.
 */
export function ownColumns(
  sheet: FWorksheet,
  section: readonly number[],
  at: number,
  shown: readonly number[],
  firstColumn: number | undefined,
  forcedBreaks: readonly number[] = [],
): readonly number[] {
  const row = section[at] ?? 0;
  const rowBefore = forcedBreaks.includes(row) ? -1 : (section[at - 1] ?? -1);
  return shown.filter((column, place) => {
    const merge = sheet.getSheet().getMergedCell(row, column);
    const isFirst = column === firstColumn || (shown[place - 1] ?? -1) < (merge?.startColumn ?? 0);
    return !merge || (rowBefore < merge.startRow && isFirst);
  });
}

/**
 * Draws the parts of objects on this page. An object that extends over the side continues on the next page. Without
 * clipping, the browser would scale the page down to show all of it.
 */
function AboveCell({ objects, cell }: { readonly objects: readonly ObjectOnPage[]; readonly cell: Box }) {
  return objects.map(({ object: { key, box, content }, part, isCut }) => (
    <div
      key={key}
      className="object"
      style={{
        left: part.left - cell.left,
        top: part.top - cell.top,
        width: part.width,
        height: part.height,
        ...(isCut ? { overflow: "clip" } : { overflowX: "clip" }),
      }}
    >
      <div style={{ left: box.left - part.left, top: box.top - part.top, width: box.width, height: box.height }}>
        {content}
      </div>
    </div>
  ));
}

interface PrintedRowProps extends AreaProps {
  readonly section: readonly number[];
  /** The row's index in its section. */
  readonly at: number;
  /** The columns on this page, repeated titles included. */
  readonly shown: readonly number[];
  readonly columns: readonly number[];
  readonly above: readonly ObjectOnPage[] | undefined;
  /**
   * Rows before which the page has to end, because an object or a merged cell is divided there. The browser would end
   * it elsewhere.
   */
  readonly forcedBreaks: readonly number[];
}

export function PrintedRow(props: PrintedRowProps) {
  const { sheet, section, at, shown, columns, headings, lines, above, forcedBreaks } = props;
  const model = sheet.getSheet();
  const row = section[at] ?? 0;
  const own = ownColumns(sheet, section, at, shown, columns[0], forcedBreaks);
  const nextForcedBreak = forcedBreaks.find((one) => one > row) ?? Number.POSITIVE_INFINITY;
  /** The column whose cell contains the objects above this row. */
  const objectsColumn = own.find((column) => column >= (columns[0] ?? 0));
  const widthOf = (column: number) => sheet.getColumnWidth(column);
  /**
   * The width available for a text that extends over these cells, beginning with the nearest one. `beyond` is added if
   * all of them are empty.
   */
  const roomOver = (beside: readonly number[], beyond = 0) => {
    const end = beside.findIndex((column) => !isEmptyCell(sheet, row, column));
    return end < 0 ? sumOf(beside.map(widthOf)) + beyond : sumOf(beside.slice(0, end).map(widthOf));
  };
  const repeated = shown.slice(0, shown.length - columns.length);
  const beyondPage = columns === props.columnPages.at(-1) ? props.roomBeside : 0;
  return (
    <tr
      style={{
        height: sheet.getRowHeight(row),
        breakBefore: forcedBreaks.includes(row) || props.rowBreaks.includes(row) ? "page" : undefined,
      }}
    >
      {headings && <td className="heading">{row + 1}</td>}
      {own.map((column) => {
        const merge = model.getMergedCell(row, column);
        const { startRow, startColumn, endRow, endColumn } = merge ?? cellArea(row, column);
        const cell = asDrawn(() => model.getCell(startRow, startColumn));
        const style = model.getComposedCellStyle(startRow, startColumn);
        const borders = bordersOf(model, merge ?? cellArea(row, column), style.bd);
        const together = columns.includes(column) ? columns : repeated;
        const place = together.indexOf(column);
        const across = together.filter((one) => one >= column && one <= endColumn);
        const down = section.slice(at, at + endRow - row + 1).filter((one) => one <= endRow && one < nextForcedBreak);
        const width = sumOf(across.map(widthOf));
        const isCut = endRow >= nextForcedBreak || (row > startRow && forcedBreaks.includes(row));
        const whole = merge ? wholeOf(lines, merge, { row, column, width, isCut }) : undefined;
        const text = (column === columns[0] ? reachingText(props, row, column) : undefined) ?? {
          ...withoutWidget(sheet, startRow, startColumn, { cell, style }),
          whole,
        };
        const height = sumOf(down.map((one) => sheet.getRowHeight(one)));
        const objects = column === objectsColumn ? above : undefined;
        const diagonals = hasDiagonals(style.bd) ? style.bd : undefined;
        return (
          <td
            key={column}
            colSpan={merge ? across.length : undefined}
            rowSpan={merge ? down.length : undefined}
            style={{
              ...cellCss({ ...text.style, bg: style.bg, bd: borders }, text.cell),
              paddingBottom: roomBelow(text, height),
              ...ruleMarksCss(cell, style.bg?.rgb ?? undefined),
              ...((objects || diagonals || isCut || isTurned(style)) && { position: "relative" }),
              ...(whole && whole.left < 0 && { borderLeft: undefined }),
              ...(whole && whole.left + whole.width > width && { borderRight: undefined }),
            }}
          >
            {diagonals && (
              <OverCell whole={whole}>
                <Diagonals borders={diagonals} />
              </OverCell>
            )}
            <CellText
              {...text}
              width={width}
              height={height}
              before={() => (merge ? 0 : roomOver(together.slice(0, place).reverse()))}
              after={() => (merge ? 0 : roomOver(together.slice(place + 1), together === columns ? beyondPage : 0))}
            />
            {objects && <AboveCell objects={objects} cell={boxOfArea(lines, cellArea(row, column))} />}
          </td>
        );
      })}
    </tr>
  );
}

/** Replaces the grid's widgets, such as check boxes and coloured labels, by text. */
function withoutWidget(sheet: FWorksheet, row: number, column: number, { cell, style }: StyledCell): StyledCell {
  if (!cell?.fontRenderExtension?.isSkip || !cell.customRender?.length) return { cell, style };
  const rule = sheet.getRange(row, column).getDataValidation()?.rule;
  if (!rule) return { cell, style };
  const shown = { ...cell, fontRenderExtension: undefined };
  if (rule.type !== DataValidationType.CHECKBOX) return { cell: shown, style };
  const isTicked = String(cell.v ?? "") === String(rule.formula1 ?? 1);
  return {
    cell: { ...shown, p: undefined, t: CellValueType.STRING, v: isTicked ? "☑" : "☐" },
    style: { ...style, ht: style.ht || HorizontalAlign.CENTER, vt: style.vt || VerticalAlign.MIDDLE },
  };
}

function isEmptyCell(sheet: FWorksheet, row: number, column: number): boolean {
  const cell = contentsOf(sheet)(row, column);
  return !cell?.p && (cell?.v ?? "") === "" && !sheet.getSheet().getMergedCell(row, column);
}

/** The text that begins on the page before and extends into the first cell of this one. */
export function reachingText({ sheet, columnPages, lines }: AreaProps, row: number, column: number) {
  const model = sheet.getSheet();
  if (!isEmptyCell(sheet, row, column)) return undefined;
  const first = columnPages[0]?.[0] ?? 0;
  let from = column - 1;
  while (from >= first && isEmptyCell(sheet, row, from)) from -= 1;
  if (from < first || model.getMergedCell(row, from)) return undefined;
  const [start, here] = [boxOfArea(lines, cellArea(row, from)), boxOfArea(lines, cellArea(row, column))];
  const text = { cell: asDrawn(() => model.getCell(row, from)), style: model.getComposedCellStyle(row, from) };
  const left = start.left - here.left;
  return reachesRight(text, -left) ? { ...text, whole: { left, width: start.width } } : undefined;
}

/**
 * The borders of a merged cell, each side of which may belong to another cell of the file. If two neighbouring cells
 * have a border between them, the grid draws the second one over the first, but the browser would use the first one.
 */
function bordersOf(sheet: Worksheet, area: CellArea, own: IStyleData["bd"]): IBorderData {
  const { startRow, startColumn, endRow, endColumn } = area;
  const bordersAt = (row: number, column: number) => sheet.getComposedCellStyle(row, column).bd ?? {};
  const right = endColumn > startColumn ? (bordersAt(startRow, endColumn).r ?? own?.r) : own?.r;
  const bottom = endRow > startRow ? (bordersAt(endRow, startColumn).b ?? own?.b) : own?.b;
  const between = (first: Nullable<IBorderStyleData>, second: Nullable<IBorderStyleData>) =>
    first?.s === second?.s ? second : first;
  return {
    ...own,
    r: right && between(right, bordersAt(startRow, endColumn + 1).l),
    b: bottom && between(bottom, bordersAt(endRow + 1, startColumn).t),
  };
}

interface PartOnPage {
  readonly row: number;
  readonly column: number;
  readonly width: number;
  /** True when the merge has rows on other pages. */
  readonly isCut: boolean;
}

/** The whole merged cell's position. Absent when all of it is on this page, from this column on. */
function wholeOf(lines: SheetLines, merge: CellArea, { row, column, width, isCut }: PartOnPage): WholeCell | undefined {
  const all = boxOfArea(lines, merge);
  const here = boxOfArea(lines, cellArea(row, column));
  if (all.width <= width && !isCut) return undefined;
  const across = { left: all.left - here.left, width: all.width };
  return isCut ? { ...across, top: all.top - here.top, height: all.height } : across;
}
