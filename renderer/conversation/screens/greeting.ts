/** A greeting for the time of day. It is shown briefly, and once in each part of the day. */
import { useEffect, useState } from "react";
import { t } from "./texts.ts";

const GREETING_MS = 60_000;
const DAY_BEGINS_AT = 6;

export function greetingFor(date: Date): { message: string; periodKey: string } {
  const hour = date.getHours();
  const period = hour < DAY_BEGINS_AT || hour >= 18 ? "evening" : hour < 12 ? "morning" : "afternoon";
  // The hours after midnight belong to the evening before.
  const day = new Date(date.getFullYear(), date.getMonth(), date.getDate() - (hour < DAY_BEGINS_AT ? 1 : 0));
  const periodKey = `quorvel-greeting:${day.getFullYear()}-${day.getMonth() + 1}-${day.getDate()}:${period}`;
  return { message: t[period](), periodKey };
}

export function useGreeting(): string | undefined {
  const [shown, setShown] = useState<string>();
  useEffect(() => {
    const now = Date.now();
    const { message, periodKey } = greetingFor(new Date(now));
    const stored = Number(sessionStorage.getItem(periodKey));
    const firstShown = stored > 0 ? stored : now;
    sessionStorage.setItem(periodKey, String(firstShown));
    const remaining = GREETING_MS - (now - firstShown);
    if (remaining <= 0) return;
    setShown(message);
    const timer = setTimeout(() => setShown(undefined), remaining);
    return () => clearTimeout(timer);
  }, []);
  return shown;
}
