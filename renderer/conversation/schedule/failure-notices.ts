/** Apart from the list of tasks, because it is there from the first screen on. */
import { notifyUser } from "../notices/index.ts";
import { onSocketEvent } from "../socket/index.ts";
import { t } from "./texts.ts";

/** Wherever the person is: a run that could not begin. Any other tells of itself in its thread. */
export function announceScheduleFailures(): () => void {
  return onSocketEvent("schedule_failed", ({ taskName, reason }) =>
    notifyUser({ title: taskName, body: `${t.runFailed()}：${reason}`, type: "error" }),
  );
}
