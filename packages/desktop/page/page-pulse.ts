/** Detects when a page's script no longer responds, and when it does again. */
import { ignore } from "../base/waiting.ts";
import type { Channel } from "../browser/connection.ts";

/**
 * The number of missed checks after which a page hangs. The time isn't measured, since it also passes while the
 * computer sleeps.
 */
const MISSED_BEATS = 6;

interface PulseWatcher {
  readonly limitMs: number;
  /** Whether there is a valid reason for the page not to respond, such as an open dialog. */
  isExcused(): boolean;
  changed(isResponsive: boolean): void;
}

export function watchPulse(channel: Channel, { limitMs, isExcused, changed }: PulseWatcher): void {
  let missed: number | undefined;
  const answered = () => {
    if (missed !== undefined && missed >= MISSED_BEATS) changed(true);
  };
  const beat = async () => {
    if (missed === undefined) {
      missed = 0;
      await channel.send("Runtime.evaluate", { expression: "0" }).then(answered, ignore);
      missed = undefined;
    } else if (!isExcused() && ++missed === MISSED_BEATS) changed(false);
  };
  const timer = setInterval(beat, limitMs / MISSED_BEATS).unref();
  channel.on("closed", () => clearInterval(timer));
}
