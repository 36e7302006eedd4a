/** Which days a person wants to see. The days are China's, wherever the computer is. */
const DAY_MS = 86_400_000;
const CHINA_OFFSET_MS = 8 * 3_600_000;

export const SITE_DATE_PRESETS = ["all", "monthToDate", "week", "month", "quarter"] as const;
export type SiteDatePreset = (typeof SITE_DATE_PRESETS)[number];

/** Dates in the form "2026-03-05". A missing date means no limit. */
export interface DayRange {
  readonly from?: string | undefined;
  readonly to?: string | undefined;
}

const DAYS_BACK = { week: 6, month: 29, quarter: 89 } as const;

export function dayOf(time: number): string {
  return new Date(time + CHINA_OFFSET_MS).toISOString().slice(0, 10);
}

export function resolveSiteDateRange(range: SiteDatePreset | DayRange, now = Date.now()): DayRange {
  if (range === "all") return {};
  if (typeof range === "object") return { from: range.from?.replaceAll("/", "-"), to: range.to?.replaceAll("/", "-") };
  const to = dayOf(now);
  const from = range === "monthToDate" ? `${to.slice(0, 8)}01` : dayOf(now - DAYS_BACK[range] * DAY_MS);
  return { from, to };
}

export function isWithin(time: number, { from, to }: DayRange): boolean {
  const day = dayOf(time);
  return (!from || day >= from) && (!to || day <= to);
}
