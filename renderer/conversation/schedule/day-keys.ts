import { type KeyboardEvent, useRef } from "react";
import { flushSync } from "react-dom";

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

/** Noon of a day. Unlike times at night, it exists on every day, even when the clocks are changed. */
function noonOf(year: number, month: number, day: number): Date {
  return new Date(year, month, day, 12);
}

/**
 * Lets the person move through a month's days by keyboard. `ref` is for the element with the days, of which only `day`
 * can be reached by Tab.
 */
export function useDayKeys(day: Date, goTo: (day: Date) => void) {
  const ref = useRef<HTMLDivElement>(null);
  const focusDay = () => ref.current?.querySelector<HTMLElement>("[tabindex='0']")?.focus();
  function onKeyDown(event: KeyboardEvent) {
    const step = STEPS[event.key];
    if (step === undefined) return;
    event.preventDefault();
    flushSync(() => goTo(noonOf(day.getFullYear(), day.getMonth(), day.getDate() + step)));
    focusDay();
  }
  const turn = (months: number) => goTo(noonOf(day.getFullYear(), day.getMonth() + months, 1));
  return { days: { ref, onKeyDown }, focusDay, turn };
}
