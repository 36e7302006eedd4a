// biome-ignore-all lint/a11y/useSemanticElements: a table can't leave out the rows that are out of sight
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus, and names the selected cell
import {
  type KeyboardEvent,
  lazy,
  type PointerEvent,
  type ReactNode,
  Suspense,
  useId,
  useLayoutEffect,
  useRef,
} from "react";
import { wholeNumbers } from "../../../shared/index.ts";
import { type CellArea, type CellPosition, cellAddress, columnLabel } from "../../../shared/workbook/index.ts";
import { isComposing } from "../../ui-kit/index.ts";
import { Cells } from "./cells.tsx";
import { cellAfterKey } from "./moves.ts";
import type { CellLook } from "./protocol.ts";
import type { SheetModel } from "./sheet-model.ts";
import { t } from "./texts.ts";
import { useVisibleArea } from "./visible-area.ts";
import styles from "./workbook.module.css";

const DrawingLayer = lazy(async () => ({ default: (await import("./drawing-layer.tsx")).DrawingLayer }));

const HEADER_HEIGHT = 24;
const DIGIT_WIDTH = 8;
/** The maximum share of the grid for frozen rows or columns. */
const MAX_FROZEN_SHARE = 0.6;

interface SheetGridProps {
  readonly model: SheetModel;
  readonly looks: readonly CellLook[];
  readonly selected: CellPosition;
  readonly onSelect: (cell: CellPosition) => void;
  readonly onCopy: () => void;
}

/** The number of frozen rows or columns that remain visible. */
function frozenCount(lines: SheetModel["rows"], count: number, room: number): number {
  return lines.start(count) < room * MAX_FROZEN_SHARE ? Math.min(count, lines.count) : 0;
}

export function SheetGrid({ model, looks, selected, onSelect, onCopy }: SheetGridProps) {
  const { rows, columns, sheet } = model;
  const scroller = useRef<HTMLDivElement>(null);
  const selectedId = useId();
  const area = useVisibleArea(model, scroller);
  const headerWidth = Math.max(40, String(rows.count).length * DIGIT_WIDTH + 16);
  const room = scroller.current ?? { clientHeight: 400, clientWidth: 600 };
  const frozenRows = frozenCount(rows, sheet.frozenRows, room.clientHeight);
  const frozenColumns = frozenCount(columns, sheet.frozenColumns, room.clientWidth);
  const edges = { top: rows.start(frozenRows), left: columns.start(frozenColumns) };

  // biome-ignore lint/correctness/useExhaustiveDependencies: each sheet begins at its first cell
  useLayoutEffect(() => {
    scroller.current?.scrollTo(0, 0);
  }, [sheet.name]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const { top, left, width, height } = model.box(model.areaOf(selected));
    const nearest = (from: number, size: number, seen: number, room: number, kept: number) => {
      if (from < kept) return seen;
      if (from < seen + kept) return from - kept;
      return from + size > seen + room ? Math.min(from + size - room, from - kept) : seen;
    };
    element.scrollTo(
      nearest(left, width, element.scrollLeft, element.clientWidth - headerWidth, edges.left),
      nearest(top, height, element.scrollTop, element.clientHeight - HEADER_HEIGHT, edges.top),
    );
  }, [model, selected, headerWidth, edges.left, edges.top]);

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent) || event.altKey) return;
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === "c" && !getSelection()?.toString()) {
      event.preventDefault();
      onCopy();
      return;
    }
    const next = cellAfterKey(model, selected, event, room.clientHeight - HEADER_HEIGHT - edges.top);
    if (!next) return;
    event.preventDefault();
    onSelect(next);
  }

  function onPointerDown(event: PointerEvent<HTMLDivElement>) {
    const element = scroller.current;
    if (event.button !== 0 || !element) return;
    const bounds = element.getBoundingClientRect();
    const [x, y] = [event.clientX - bounds.left - headerWidth, event.clientY - bounds.top - HEADER_HEIGHT];
    // The pointer is over the scroll bars.
    if (x >= element.clientWidth - headerWidth || y >= element.clientHeight - HEADER_HEIGHT) return;
    const row = rows.at(y < edges.top ? Math.max(y, 0) : y + element.scrollTop);
    const column = columns.at(x < edges.left ? Math.max(x, 0) : x + element.scrollLeft);
    const { startRow, startColumn } = model.areaOf({ row, column });
    onSelect({ row: startRow, column: startColumn });
  }

  const part = (rowsFrozen: boolean, columnsFrozen: boolean): CellArea | undefined => {
    if (!area) return undefined;
    const one = {
      startRow: rowsFrozen ? 0 : Math.max(area.startRow, frozenRows),
      endRow: rowsFrozen ? frozenRows - 1 : area.endRow,
      startColumn: columnsFrozen ? 0 : Math.max(area.startColumn, frozenColumns),
      endColumn: columnsFrozen ? frozenColumns - 1 : area.endColumn,
    };
    return one.endRow >= one.startRow && one.endColumn >= one.startColumn ? one : undefined;
  };
  const whole = (rowsFrozen: boolean, columnsFrozen: boolean): CellArea => ({
    startRow: rowsFrozen ? 0 : frozenRows,
    endRow: (rowsFrozen ? frozenRows : rows.count) - 1,
    startColumn: columnsFrozen ? 0 : frozenColumns,
    endColumn: (columnsFrozen ? frozenColumns : columns.count) - 1,
  });
  const layer = (rowsFrozen: boolean, columnsFrozen: boolean, headers?: ReactNode) => {
    const shown = part(rowsFrozen, columnsFrozen);
    const holdsSelected = selected.row < frozenRows === rowsFrozen && selected.column < frozenColumns === columnsFrozen;
    return (
      <div
        className={styles.layer}
        data-rows-frozen={rowsFrozen || undefined}
        data-columns-frozen={columnsFrozen || undefined}
      >
        <div className={styles.layerOrigin} style={{ top: HEADER_HEIGHT, left: headerWidth }}>
          {shown && (rowsFrozen || columnsFrozen) && <div className={styles.paper} style={model.box(shown)} />}
          {shown && <Cells model={model} looks={looks} area={shown} />}
          {shown && sheet.drawings.length > 0 && (
            <Suspense>
              <DrawingLayer model={model} part={whole(rowsFrozen, columnsFrozen)} area={shown} />
            </Suspense>
          )}
          {holdsSelected && <SelectedCell id={selectedId} model={model} cell={selected} />}
        </div>
        {headers}
      </div>
    );
  };
  const header = { model, selected, headerWidth };

  return (
    <div
      ref={scroller}
      role="grid"
      tabIndex={0}
      aria-label={sheet.name}
      aria-readonly
      aria-rowcount={rows.count}
      aria-colcount={columns.count}
      aria-activedescendant={selectedId}
      className={styles.grid}
      data-above-charts={sheet.charts.length > 0 || undefined}
      onKeyDown={onKeyDown}
      onPointerDown={onPointerDown}
    >
      <div
        className={styles.extent}
        style={{ width: headerWidth + columns.start(columns.count), height: HEADER_HEIGHT + rows.start(rows.count) }}
      >
        {layer(false, false)}
        {layer(true, false, <ColumnHeaders {...header} area={part(false, false) ?? part(true, false)} />)}
        {layer(false, true, <RowHeaders {...header} area={part(false, false) ?? part(false, true)} />)}
        {layer(
          true,
          true,
          <>
            {frozenColumns > 0 && <ColumnHeaders {...header} area={{ ...WHOLE, endColumn: frozenColumns - 1 }} />}
            {frozenRows > 0 && <RowHeaders {...header} area={{ ...WHOLE, endRow: frozenRows - 1 }} />}
            <div className={styles.corner} style={{ width: headerWidth, height: HEADER_HEIGHT }} />
          </>,
        )}
      </div>
    </div>
  );
}

const WHOLE: CellArea = { startRow: 0, startColumn: 0, endRow: 0, endColumn: 0 };

interface SelectedCellProps {
  readonly id: string;
  readonly model: SheetModel;
  readonly cell: CellPosition;
}

/** Describes the selected cell for screen readers. It always exists, even if the sheet doesn't have this cell. */
function SelectedCell({ id, model, cell }: SelectedCellProps) {
  const { top, left, width, height } = model.box(model.areaOf(cell));
  const text = model.cell(cell)?.t ?? t.emptyCell();
  return (
    <div role="rowgroup">
      <div role="row" aria-rowindex={cell.row + 1}>
        <div
          id={id}
          role="gridcell"
          aria-selected
          aria-colindex={cell.column + 1}
          aria-label={`${cellAddress(cell.row, cell.column)} ${text}`}
          className={styles.selected}
          style={{ top: top - 1, left: left - 1, width: width + 1, height: height + 1 }}
        />
      </div>
    </div>
  );
}

interface HeadersProps {
  readonly model: SheetModel;
  readonly selected: CellPosition;
  readonly headerWidth: number;
  readonly area: CellArea | undefined;
}

const indexesOf = (first: number, last: number, lines: SheetModel["rows"]) =>
  wholeNumbers(first, last).filter((index) => lines.size(index) > 0);

function ColumnHeaders({ model: { columns }, selected, headerWidth, area }: HeadersProps) {
  if (!area) return null;
  return (
    <div role="rowgroup">
      <div role="row">
        {indexesOf(area.startColumn, area.endColumn, columns).map((column) => (
          <div
            key={column}
            role="columnheader"
            aria-colindex={column + 1}
            className={styles.header}
            data-selected={column === selected.column || undefined}
            style={{
              top: 0,
              left: headerWidth + columns.start(column) - 1,
              width: columns.size(column) + 1,
              height: HEADER_HEIGHT,
            }}
          >
            {columnLabel(column)}
          </div>
        ))}
      </div>
    </div>
  );
}

function RowHeaders({ model: { rows }, selected, headerWidth, area }: HeadersProps) {
  if (!area) return null;
  return (
    <div role="rowgroup">
      {indexesOf(area.startRow, area.endRow, rows).map((row) => (
        <div key={row} role="row" aria-rowindex={row + 1}>
          <div
            role="rowheader"
            className={styles.header}
            data-selected={row === selected.row || undefined}
            style={{
              left: 0,
              top: HEADER_HEIGHT + rows.start(row) - 1,
              width: headerWidth,
              height: rows.size(row) + 1,
            }}
          >
            {row + 1}
          </div>
        </div>
      ))}
    </div>
  );
}
