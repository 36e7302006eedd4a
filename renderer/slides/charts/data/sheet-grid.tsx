/** The cells of a sheet, with blank ones beyond it to grow into. Only the rows in sight are drawn. */
import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef, useState } from "react";
import { clamp } from "../../../../shared/index.ts";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { isComposing } from "../../../ui-kit/index.ts";
import { parseTabSeparated } from "../../editor/index.ts";
import styles from "../charts.module.css";
import { isFaulty, type Sheet, type Spot, widthOf } from "./sheet.ts";
import { t } from "./texts.ts";

const ROW_HEIGHT = 28;
/** How many rows and columns are shown at least. */
const MIN_SIZE: Spot = { row: 10, col: 6 };
const ROWS_BEYOND_SIGHT = 30;

export const nameOf = ({ row, col }: Spot) => cellAddress(row, col);

interface SheetGridProps {
  readonly sheet: Sheet;
  /** The cell that is being edited. Each new record focuses that cell, and selects all its text. */
  readonly active: Spot;
  readonly onActive: (spot: Spot) => void;
  readonly onType: (at: Spot, text: string) => void;
  readonly onPaste: (at: Spot, block: Sheet) => void;
}

/** The step from cell to cell for a key. The left and right arrows first move the caret within the text. */
function stepFor({ key, shiftKey, currentTarget }: KeyboardEvent<HTMLInputElement>): Spot | undefined {
  const { selectionStart, selectionEnd, value } = currentTarget;
  if (key === "Enter") return { row: shiftKey ? -1 : 1, col: 0 };
  if (shiftKey) return undefined;
  if (key === "ArrowUp" || key === "ArrowDown") return { row: key === "ArrowUp" ? -1 : 1, col: 0 };
  if (key === "ArrowLeft" && selectionStart === 0) return { row: 0, col: -1 };
  return key === "ArrowRight" && selectionEnd === value.length ? { row: 0, col: 1 } : undefined;
}

export function SheetGrid({ sheet, active, onActive, onType, onPaste }: SheetGridProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const [topRow, setTopRow] = useState(0);
  const tabbedFrom = useRef<number>(undefined);
  const [height, width] = [Math.max(MIN_SIZE.row, sheet.length + 1), Math.max(MIN_SIZE.col, widthOf(sheet) + 1)];
  const first = Math.max(0, topRow - ROWS_BEYOND_SIGHT);
  const end = Math.min(height, topRow + MIN_SIZE.row + ROWS_BEYOND_SIGHT);
  const rows = Array.from({ length: Math.max(0, end - first) }, (_, offset) => first + offset);
  const cols = Array.from({ length: width }, (_, col) => col);

  useEffect(() => {
    const input = scroller.current?.querySelector<HTMLInputElement>(`[aria-label="${nameOf(active)}"]`);
    input?.focus();
    input?.select();
  }, [active]);

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (isComposing(event.nativeEvent)) return;
    const input = event.currentTarget;
    if (event.key === "F2") input.setSelectionRange(input.value.length, input.value.length);
    if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) {
      event.preventDefault();
      input.form?.requestSubmit();
      return;
    }
    const tab = event.shiftKey ? -1 : 1;
    // After a row that was typed with Tab, Enter leads to the start of the next row.
    const rowStart = tabbedFrom.current ?? active.col;
    // At either end of a row, Tab leads out of the grid.
    const step = event.key === "Tab" && cols[active.col + tab] !== undefined ? { row: 0, col: tab } : stepFor(event);
    if (!step) return;
    tabbedFrom.current = event.key === "Tab" ? rowStart : undefined;
    event.preventDefault();
    const col = event.key === "Enter" ? rowStart : active.col + step.col;
    onActive({ row: clamp(active.row + step.row, 0, height - 1), col: clamp(col, 0, width - 1) });
  }

  function paste(event: ClipboardEvent): void {
    const text = event.clipboardData.getData("text/plain");
    if (!/[\t\r\n]/.test(text)) return;
    event.preventDefault();
    onPaste(active, parseTabSeparated(text));
  }

  function cell(spot: Spot) {
    const text = sheet[spot.row]?.[spot.col] ?? "";
    const isActive = spot.row === active.row && spot.col === active.col;
    return (
      <td key={spot.col} data-kind={spot.row === 0 || spot.col === 0 ? "name" : "value"}>
        <input
          value={text}
          aria-label={nameOf(spot)}
          aria-invalid={isFaulty(text, spot)}
          tabIndex={isActive ? 0 : -1}
          autoComplete="off"
          spellCheck={false}
          onMouseDown={(event) => {
            tabbedFrom.current = undefined;
            if (isActive) return;
            event.preventDefault();
            onActive(spot);
          }}
          onFocus={() => isActive || onActive(spot)}
          onChange={(event) => onType(spot, event.target.value)}
          onKeyDown={onKeyDown}
          onPaste={paste}
        />
      </td>
    );
  }

  return (
    <div
      ref={scroller}
      className={styles.sheet}
      onScroll={(event) => setTopRow(Math.floor(event.currentTarget.scrollTop / ROW_HEIGHT))}
    >
      <table aria-label={t.title()} style={{ marginBlock: `${first * ROW_HEIGHT}px ${(height - end) * ROW_HEIGHT}px` }}>
        <thead>
          <tr>
            <td />
            {cols.map((col) => (
              <th key={col} scope="col" data-active={col === active.col}>
                {nameOf({ row: 0, col }).slice(0, -1)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={row}>
              <th scope="row" data-active={row === active.row}>
                {row + 1}
              </th>
              {cols.map((col) => cell({ row, col }))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
