import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { dateText, timeOfText } from "../../../../shared/conversation/index.ts";
import { Icon, IconButton } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { WEEKDAY_LETTERS } from "../weekdays.ts";
import styles from "./date-picker.module.css";
import type { PanelHeights } from "./floating-panel.tsx";
import { buildMonthGrid } from "./month-grid.ts";
import { PanelField } from "./panel-field.tsx";

const PANEL_WIDTH = 264;
const HEIGHTS: PanelHeights = {
  defaultPanelHeight: 300,
  defaultScrollableHeight: 300,
  minScrollableHeight: 300,
  minimumPanelHeight: 300,
  reservedHeight: 0,
};
const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

const DAY = new Intl.DateTimeFormat("zh-CN", { dateStyle: "long" });

interface DatePickerProps {
  readonly label: string;
  /** "2026-01-05". */
  readonly value: string;
  readonly onChange: (value: string) => void;
}

function noonOf(day: string): Date {
  return new Date(timeOfText(`${day} 12:00`));
}

export function DatePicker({ label, value, onChange }: DatePickerProps) {
  return (
    <PanelField
      label={label}
      text={value}
      icon={() => <Icon name="calendar" />}
      heights={HEIGHTS}
      panelWidth={PANEL_WIDTH}
    >
      {(close) => (
        <Month
          value={value}
          onPick={(day) => {
            onChange(day);
            close();
          }}
        />
      )}
    </PanelField>
  );
}

/** The one that the arrow keys move. */
function focusDay(grid: HTMLElement | null): void {
  grid?.querySelector<HTMLElement>("[tabindex='0']")?.focus();
}

function Month({ value, onPick }: { readonly value: string; readonly onPick: (day: string) => void }) {
  const [day, setDay] = useState(() => noonOf(value));
  const grid = useRef<HTMLDivElement>(null);
  const current = dateText(day);
  useEffect(() => focusDay(grid.current), []);
  const turn = (months: number) => setDay(new Date(day.getFullYear(), day.getMonth() + months, 1, 12));
  function onKeyDown(event: KeyboardEvent) {
    const step = STEPS[event.key];
    if (step === undefined) return;
    event.preventDefault();
    flushSync(() => setDay(new Date(day.getFullYear(), day.getMonth(), day.getDate() + step, 12)));
    focusDay(grid.current);
  }
  return (
    <>
      <div className={styles.month}>
        <IconButton icon="chevronLeft" size="sm" label={t.previousMonth()} onClick={() => turn(-1)} />
        <span aria-live="polite">{t.month({ year: day.getFullYear(), month: day.getMonth() + 1 })}</span>
        <IconButton icon="chevronRight" size="sm" label={t.nextMonth()} onClick={() => turn(1)} />
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a set of fields is something else */}
      <div ref={grid} role="group" className={styles.days} onKeyDown={onKeyDown}>
        {[...WEEKDAY_LETTERS].map((letter) => (
          <span key={letter} aria-hidden>
            {letter}
          </span>
        ))}
        {buildMonthGrid(day, value).map((cell) => (
          <button
            key={cell.value}
            type="button"
            aria-label={DAY.format(cell.date)}
            aria-pressed={cell.selected}
            aria-disabled={cell.disabled}
            tabIndex={cell.value === current ? 0 : -1}
            data-other={!cell.currentMonth || undefined}
            onClick={() => cell.disabled || onPick(cell.value)}
          >
            {cell.label}
          </button>
        ))}
      </div>
    </>
  );
}
