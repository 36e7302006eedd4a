import { useEffect, useState } from "react";
import { dateText, timeOfText } from "../../../../shared/conversation/index.ts";
import { Icon, IconButton } from "../../../ui-kit/index.ts";
import { useDayKeys } from "../day-keys.ts";
import { buildMonthGrid } from "../month-grid.ts";
import { t } from "../texts.ts";
import { WEEKDAY_LETTERS } from "../weekdays.ts";
import styles from "./date-picker.module.css";
import type { PanelHeights } from "./floating-panel.tsx";
import { PanelField } from "./panel-field.tsx";

const PANEL_WIDTH = 264;
const HEIGHTS: PanelHeights = {
  minScrollableHeight: 300,
  minimumPanelHeight: 300,
  reservedHeight: 0,
};

const DAY = new Intl.DateTimeFormat("zh-CN", { dateStyle: "long" });

interface DatePickerProps {
  readonly label: string;
  /** The date as "2026-01-05". */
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

function Month({ value, onPick }: { readonly value: string; readonly onPick: (day: string) => void }) {
  const [day, setDay] = useState(() => noonOf(value));
  const { days, focusDay, turn } = useDayKeys(day, setDay);
  const current = dateText(day);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as it opens
  useEffect(focusDay, []);
  return (
    <>
      <div className={styles.month}>
        <IconButton icon="chevronLeft" size="sm" label={t.previousMonth()} onClick={() => turn(-1)} />
        <span aria-live="polite">{t.month({ year: day.getFullYear(), month: day.getMonth() + 1 })}</span>
        <IconButton icon="chevronRight" size="sm" label={t.nextMonth()} onClick={() => turn(1)} />
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a set of fields is something else */}
      <div role="group" className={styles.days} {...days}>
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
