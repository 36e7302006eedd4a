/** A file of its own, because it is loaded with the first screen, and the list of tasks is not. */
import { notifyUser } from "../notices/index.ts";
import { onSocketEvent } from "../socket/index.ts";
import { t } from "./texts.ts";

/**
 * Notifies the person, on whatever screen they are, of runs that couldn't start. Other failures show in the run's
 * thread.
 */
export function announceScheduleFailures(): () => void {
  return onSocketEvent("schedule_failed", ({ taskName, reason }) =>
    notifyUser({ title: taskName, body: `${t.runFailed()}：${reason}`, type: "error" }),
  );
}
