/** Renders a sheet as a table with drawings over it. */
import type { CSSProperties, ReactNode } from "react";
import { type CellArea, cellAddress, cellKey, columnLabel } from "../../../../shared/workbook/index.ts";
import { DrawingView } from "../drawings/drawing-view.tsx";
import type { CellLook, PreviewCell, PreviewRow } from "../protocol.ts";
import { type Lines, type SheetModel, writtenIn } from "../sheet-model.ts";

const HEADER_HEIGHT = 24;
const DIGIT_WIDTH = 8;

interface WorksheetProps {
  readonly model: SheetModel;
  readonly looks: readonly CellLook[];
}

/** A merged area, stored at its first visible cell. */
interface Merge {
  readonly area: CellArea;
  readonly rowSpan: number;
  readonly colSpan: number;
}

interface SheetTable extends WorksheetProps {
  /** The indexes of visible rows. */
  readonly rows: readonly number[];
  readonly columns: readonly number[];
  readonly merges: ReadonlyMap<number, Merge>;
  /** Cells that are covered by a merged one. */
  readonly covered: ReadonlySet<number>;
  readonly frozenRows: number;
  readonly frozenColumns: number;
  readonly headerWidth: number;
}

/** The visible rows or columns within a range. */
function shownLines(lines: Lines, first = 0, last = lines.count - 1): number[] {
  const shown: number[] = [];
  for (let index = first; index <= Math.min(last, lines.count - 1); index++)
    if (lines.size(index) > 0) shown.push(index);
  return shown;
}

/** The number of frozen rows or columns. None are frozen if a drawing is partly over them. */
function frozenLines(lines: Lines, count: number, spans: readonly (readonly [from: number, to: number])[]) {
  const edge = lines.start(count);
  return spans.some(([from, to]) => from < edge && to > edge) ? 0 : Math.min(count, lines.count);
}

function tableOf(props: WorksheetProps): SheetTable {
  const { model } = props;
  const { sheet } = model;
  const merges = new Map<number, Merge>();
  const covered = new Set<number>();
  for (const area of sheet.merges) {
    const ownRows = shownLines(model.rows, area.startRow, area.endRow);
    const ownColumns = shownLines(model.columns, area.startColumn, area.endColumn);
    const [row, column] = [ownRows[0], ownColumns[0]];
    if (row === undefined || column === undefined) continue;
    for (const one of ownRows) for (const other of ownColumns) covered.add(cellKey(one, other));
    covered.delete(cellKey(row, column));
    merges.set(cellKey(row, column), { area, rowSpan: ownRows.length, colSpan: ownColumns.length });
  }
  return {
    ...props,
    rows: shownLines(model.rows),
    columns: shownLines(model.columns),
    merges,
    covered,
    frozenRows: frozenLines(
      model.rows,
      sheet.frozenRows,
      sheet.drawings.map(({ box }) => [box.top, box.top + box.height]),
    ),
    frozenColumns: frozenLines(
      model.columns,
      sheet.frozenColumns,
      sheet.drawings.map(({ box }) => [box.left, box.left + box.width]),
    ),
    headerWidth: Math.max(40, String(model.rows.count).length * DIGIT_WIDTH + 16),
  };
}

const classes = (...names: readonly (string | false | undefined)[]) => names.filter(Boolean).join(" ") || undefined;

/** The position at which a cell stays when the sheet scrolls. */
function frozenPlace({ model, frozenRows, frozenColumns, headerWidth }: SheetTable, row: number, column: number) {
  const [onRow, onColumn] = [row < frozenRows, column < frozenColumns];
  const style: CSSProperties = {
    ...(onRow && { top: HEADER_HEIGHT + model.rows.start(row) }),
    ...(onColumn && { left: headerWidth + model.columns.start(column) }),
  };
  return onRow || onColumn ? { className: classes(onRow && "frozen-row", onColumn && "frozen-column"), style } : {};
}

function CellContent(props: { table: SheetTable; row: PreviewRow; cell: PreviewCell; isMerged: boolean }) {
  const { table, row, cell, isMerged } = props;
  const look = table.looks[cell.s ?? -1];
  const room = isMerged ? undefined : table.model.roomForText(row, cell, look);
  const isCut = room === undefined;
  return (
    <div
      className={classes(
        "sheet-cell",
        isMerged && "merged",
        !isCut && "runs-on",
        cell.s !== undefined && `look-${cell.s}`,
      )}
    >
      {cell.t !== undefined && (
        <span style={isCut ? undefined : { maxWidth: room }}>
          {writtenIn(cell, table.looks).map(([text, own], at) =>
            own === undefined ? (
              text
            ) : (
              // biome-ignore lint/suspicious/noArrayIndexKey: a part of a text is known by its place
              <span key={at} className={`look-${own}`}>
                {text}
              </span>
            ),
          )}
        </span>
      )}
      {cell.n !== undefined && <i className="sheet-note" />}
    </div>
  );
}

function cellsOf(table: SheetTable, index: number): ReactNode[] {
  const { model, columns, merges, covered, frozenRows, frozenColumns } = table;
  const row = model.row(index);
  const cells = new Map(row.map((cell) => [cell.c, cell]));
  const isEmpty = (column: number | undefined) =>
    column !== undefined &&
    !cells.has(column) &&
    !covered.has(cellKey(index, column)) &&
    !merges.has(cellKey(index, column));
  const shown: ReactNode[] = [];
  for (let at = 0; at < columns.length; at++) {
    const column = columns[at] ?? 0;
    if (covered.has(cellKey(index, column))) continue;
    const merge = merges.get(cellKey(index, column));
    const cell = merge
      ? (model.cell({ row: merge.area.startRow, column: merge.area.startColumn }) ?? { c: column })
      : cells.get(column);
    const place = frozenPlace(table, index, column);
    if (cell) {
      const address = (cell.t ?? cell.n) === undefined ? undefined : cellAddress(merge?.area.startRow ?? index, cell.c);
      shown.push(
        <td
          key={at}
          {...place}
          rowSpan={merge?.rowSpan}
          colSpan={merge?.colSpan}
          data-cell={address}
          data-formula={cell.f}
          data-note={cell.n}
        >
          <CellContent table={table} row={row} cell={cell} isMerged={merge !== undefined} />
        </td>,
      );
      continue;
    }
    // Adjacent empty cells are joined into one, unless each needs its own position.
    const first = at;
    const isLoose = index >= frozenRows && column >= frozenColumns;
    while (isLoose && isEmpty(columns[at + 1])) at++;
    shown.push(<td key={first} {...place} colSpan={at > first ? at - first + 1 : undefined} />);
  }
  return shown;
}

/** Renders the drawings over the scrolling cells and over each frozen part. */
function DrawingLayers({ table }: { readonly table: SheetTable }) {
  const { model, frozenRows, frozenColumns, headerWidth } = table;
  const [bottom, right] = [model.rows.start(frozenRows), model.columns.start(frozenColumns)];
  return [false, true].flatMap((onRows) =>
    [false, true].map((onColumns) => {
      const own = model.sheet.drawings.filter(
        ({ box }) => box.top < bottom === onRows && box.left < right === onColumns,
      );
      if (own.length === 0) return null;
      return (
        <div
          key={`${onRows} ${onColumns}`}
          className={classes("layer", onRows && "on-rows", onColumns && "on-columns")}
        >
          <div style={{ position: "absolute", top: HEADER_HEIGHT, left: headerWidth }}>
            {own.map((drawing) => (
              <DrawingView key={drawing.visual.id} drawing={drawing} />
            ))}
          </div>
        </div>
      );
    }),
  );
}

function bandPlace({ columns }: SheetModel, first: number, last: number, headerWidth: number) {
  const left = columns.start(first);
  return { left: headerWidth + left - 1, width: columns.start(last + 1) - left + 1 };
}

export function Worksheet(props: WorksheetProps) {
  const table = tableOf(props);
  const { model, rows, columns, frozenColumns, headerWidth } = table;
  const { showGridLines } = model.sheet;
  const edges = { width: headerWidth + model.columns.start(model.columns.count) };
  return (
    <div className={classes("extent", showGridLines && "lines")} style={edges}>
      <DrawingLayers table={table} />
      {showGridLines &&
        columns.map((column) => (
          <i key={column} className="column-line" style={{ left: headerWidth + model.columns.start(column + 1) - 1 }} />
        ))}
      {showGridLines &&
        rows.map((row) => (
          <i key={row} className="row-line" style={{ top: HEADER_HEIGHT + model.rows.start(row + 1) - 1 }} />
        ))}
      {model.sheet.bands.map(({ startColumn, endColumn, color }) => (
        <i
          key={startColumn}
          className="band"
          style={{ ...bandPlace(model, startColumn, endColumn, headerWidth), backgroundColor: color }}
        />
      ))}
      <table>
        <colgroup>
          <col style={{ width: headerWidth }} />
          {columns.map((column) => (
            <col key={column} style={{ width: model.columns.size(column) }} />
          ))}
        </colgroup>
        <thead>
          <tr style={{ height: HEADER_HEIGHT }}>
            <th />
            {columns.map((column) => (
              <th
                key={column}
                scope="col"
                className={classes(column < frozenColumns && "frozen-column")}
                style={column < frozenColumns ? { left: headerWidth + model.columns.start(column) } : undefined}
              >
                <span>{columnLabel(column)}</span>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => {
            const { className, style } = frozenPlace({ ...table, frozenColumns: 0 }, row, 0);
            return (
              <tr key={row} style={{ height: model.rows.size(row) }}>
                <th scope="row" className={className} style={style}>
                  <span>{row + 1}</span>
                </th>
                {cellsOf(table, row)}
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}
