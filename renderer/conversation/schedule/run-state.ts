import type { ScheduleOutcome } from "../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

export const OUTCOME_TEXTS: Readonly<Record<ScheduleOutcome, () => string>> = {
  running: t.running,
  completed: t.completed,
  failed: t.failed,
  stopped: t.stopped,
  interrupted: t.interrupted,
  skipped: t.skipped,
};
