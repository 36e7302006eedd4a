import { dateText } from "../../../shared/conversation/index.ts";

const SHOWN_DAYS = 42;

/** A day as the date picker shows it. */
interface MonthCell {
  readonly date: Date;
  /** Tells it from other days. */
  readonly value: string;
  readonly label: string;
  readonly currentMonth: boolean;
  readonly selected: boolean;
  readonly disabled: boolean;
}

/** Six weeks from a Sunday on. Days before today can't be chosen. */
export function buildMonthGrid(month: Date, selectedKey: string | undefined): MonthCell[] {
  // Clocks are put forward or back at night, never at noon.
  const first = new Date(month.getFullYear(), month.getMonth(), 1, 12);
  const today = dateText(Date.now());
  return Array.from({ length: SHOWN_DAYS }, (_, at) => {
    const date = new Date(first.getFullYear(), first.getMonth(), 1 - first.getDay() + at, 12);
    const value = dateText(date);
    return {
      date,
      value,
      label: String(date.getDate()),
      currentMonth: date.getMonth() === first.getMonth(),
      selected: value === selectedKey,
      disabled: value < today,
    };
  });
}
