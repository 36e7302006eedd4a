/** Usage is counted by the days of this zone. */
export const SESSION_USAGE_TIMEZONE = "Asia/Shanghai";

/** Writes 2026-01-31. It is made on first use, which spares every start the loading of the time zones. */
export const sessionUsageDayFormatter = {
  format(instant: Date | number): string {
    dayFormat ??= new Intl.DateTimeFormat("en-CA", {
      timeZone: SESSION_USAGE_TIMEZONE,
      year: "numeric",
      month: "2-digit",
      day: "2-digit",
    });
    return dayFormat.format(instant);
  },
};
let dayFormat: Intl.DateTimeFormat | undefined;

/** Between two renewals of a kept login. */
export const REAUTH_COOLDOWN_MS = 300_000;

/** Of a deep research's brief, and of its last payload. */
export const MAX_BRIEF_PAYLOAD_CHARS = 64 * 1024;
export const MAX_TERMINAL_PAYLOAD_CHARS = 64 * 1024;
