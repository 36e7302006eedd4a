/** Notices when a page's script stops answering, and when it answers again. */
import { ignore } from "../base/waiting.ts";
import type { Channel } from "../browser/connection.ts";

/** Beats are counted rather than time measured, so that a sleeping computer makes no page look hung. */
const MISSED_BEATS = 6;

interface PulseWatcher {
  readonly limitMs: number;
  /** Whether the page has a good reason to be silent, such as an open dialog. */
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
