import { dateText } from "../../../shared/conversation/index.ts";

const SHOWN_DAYS = 42;

/** One day in the date picker. */
interface MonthCell {
  readonly date: Date;
  /** The date as a unique key. */
  readonly value: string;
  readonly label: string;
  readonly currentMonth: boolean;
  readonly selected: boolean;
  readonly disabled: boolean;
}

/** The days of six weeks, beginning with a Sunday. Past days can't be chosen. */
export function buildMonthGrid(month: Date, selectedKey: string | undefined): MonthCell[] {
  // Counting from noon is safe, because clocks are changed only at night.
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
