import { type KeyboardEvent, useRef } from "react";
import { flushSync } from "react-dom";

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

/** Noon is there on every day, whenever clocks are changed. */
function noonOf(year: number, month: number, day: number): Date {
  return new Date(year, month, day, 12);
}

/** Ways through a month's days. Of those in the element with the `ref`, only `day` is to be reached by Tab. */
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
