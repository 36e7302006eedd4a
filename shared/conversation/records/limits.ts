/**
 * Rules for kept logins, the usage of accounts and deep research. They are only part of the contract: nothing in this
 * program applies them.
 */

/** Usage is counted by the days of this time zone. */
export const SESSION_USAGE_TIMEZONE = "Asia/Shanghai";

/**
 * Formats days like 2026-01-31. The formatter is created when it is first used, since loading the time zones would
 * delay the start.
 */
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

/** The time between two renewals of a kept login. */
export const REAUTH_COOLDOWN_MS = 300_000;

/** The largest size of the brief of a deep research, and of its last payload. */
export const MAX_BRIEF_PAYLOAD_CHARS = 64 * 1024;
export const MAX_TERMINAL_PAYLOAD_CHARS = 64 * 1024;
