// biome-ignore-all lint/a11y/useSemanticElements: a table can't leave out the rows that are out of sight
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus, and names the selected cell
/** Renders the cells of one part of a grid. */
import { type CSSProperties, Fragment, memo } from "react";
import { wholeNumbers } from "../../../shared/index.ts";
import { areaContains, type CellArea, isSameArea } from "../../../shared/workbook/index.ts";
import type { CellLook, PreviewCell } from "./protocol.ts";
import { type SheetModel, writtenIn } from "./sheet-model.ts";
import styles from "./workbook.module.css";
import "./cells.css";

interface CellProps {
  readonly cell: PreviewCell;
  readonly looks: readonly CellLook[];
  readonly place: CSSProperties;
  readonly textWidth: number | undefined;
}

function Cell({ cell, looks, place, textWidth }: CellProps) {
  const look = looks[cell.s ?? -1];
  return (
    <div
      role="gridcell"
      aria-colindex={cell.c + 1}
      className={textWidth === undefined ? "sheet-cell" : "sheet-cell runs-on"}
      style={{ ...look, ...place }}
    >
      {cell.t !== undefined && (
        <span style={{ maxWidth: textWidth }}>
          {writtenIn(cell, looks).map(([text, own], at) =>
            own === undefined ? (
              text
            ) : (
              // biome-ignore lint/suspicious/noArrayIndexKey: a part of a text is known by its place
              <span key={at} style={looks[own]}>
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

interface CellsProps {
  readonly model: SheetModel;
  readonly looks: readonly CellLook[];
  readonly area: CellArea;
}

/** Selecting another cell doesn't render the cells again. */
const isUnchanged = (before: CellsProps, now: CellsProps) =>
  before.model === now.model && before.looks === now.looks && isSameArea(before.area, now.area);

export const Cells = memo(function Cells({ model, looks, area }: CellsProps) {
  const { rows, columns, sheet } = model;
  const merges = model.mergesWithin(area);
  const isShown = (column: number) =>
    column >= area.startColumn && column <= area.endColumn && columns.size(column) > 0;
  const isCovered = (row: number, column: number) => merges.some((merge) => areaContains(merge, row, column));
  const indexes = wholeNumbers(area.startRow, area.endRow);
  const bounds = model.box(area);
  return (
    <div role="rowgroup">
      {sheet.showGridLines && (
        <div aria-hidden>
          {indexes.map((row) => (
            <i key={row} className={styles.rowLine} style={{ ...bounds, top: rows.start(row + 1) - 1, height: 1 }} />
          ))}
          {Array.from({ length: area.endColumn - area.startColumn + 1 }, (_, at) => (
            <i
              // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
              key={at}
              className={styles.columnLine}
              style={{ ...bounds, left: columns.start(area.startColumn + at + 1) - 1, width: 1 }}
            />
          ))}
        </div>
      )}
      {sheet.bands
        .filter((band) => band.startColumn <= area.endColumn && band.endColumn >= area.startColumn)
        .map(({ startColumn, endColumn, color }) => (
          <i
            key={startColumn}
            aria-hidden
            className={styles.merged}
            style={{
              ...overLines(
                model.box({
                  ...area,
                  startColumn: Math.max(startColumn, area.startColumn),
                  endColumn: Math.min(endColumn, area.endColumn),
                }),
              ),
              backgroundColor: color,
            }}
          />
        ))}
      {indexes.map((index) => {
        const row = model.row(index);
        const startingMerges = merges.filter(({ startRow }) => Math.max(startRow, area.startRow) === index);
        const shown = rows.size(index) > 0 ? row.filter(({ c }) => isShown(c) && !isCovered(index, c)) : [];
        // Screen readers need a cell in each row.
        if (shown.length + startingMerges.length === 0) return null;
        return (
          <div key={index} role="row" aria-rowindex={index + 1}>
            {shown.map((cell) => {
              const alone = { startRow: index, endRow: index, startColumn: cell.c, endColumn: cell.c };
              return (
                <Cell
                  key={cell.c}
                  cell={cell}
                  looks={looks}
                  place={overLines(model.box(alone))}
                  textWidth={model.roomForText(row, cell, looks[cell.s ?? -1])}
                />
              );
            })}
            {startingMerges.map((merge) => {
              const first = model.cell({ row: merge.startRow, column: merge.startColumn });
              const cell = first ?? { c: merge.startColumn };
              const box = model.box(merge);
              return (
                <Fragment key={`merge ${merge.startRow} ${merge.startColumn}`}>
                  <i
                    aria-hidden
                    className={styles.merged}
                    style={{ ...box, width: box.width - 1, height: box.height - 1 }}
                  />
                  <Cell cell={cell} looks={looks} place={overLines(box)} textWidth={undefined} />
                </Fragment>
              );
            })}
          </div>
        );
      })}
    </div>
  );
}, isUnchanged);

/** Extends a cell over the grid lines above it and to its left. */
function overLines({ top, left, width, height }: ReturnType<SheetModel["box"]>): CSSProperties {
  return { top: top - 1, left: left - 1, width: width + 1, height: height + 1 };
}
