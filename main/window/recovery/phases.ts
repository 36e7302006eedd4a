import type { RecoveryPhase } from "../../../shared/desktop/index.ts";

/** The possible transitions between phases. Only the person's retry leaves ACTION_REQUIRED. */
export const ALLOWED_TRANSITIONS: Readonly<Record<RecoveryPhase, readonly RecoveryPhase[]>> = {
  RUNNING: ["SUSPENDED", "RENDERER_RECOVERING", "ACTION_REQUIRED"],
  SUSPENDED: ["RESUMING"],
  RESUMING: ["RUNNING", "ACTION_REQUIRED"],
  RENDERER_RECOVERING: ["RUNNING", "ACTION_REQUIRED"],
  ACTION_REQUIRED: ["RENDERER_RECOVERING"],
};

/** Whether the page still has to confirm that it works. */
export function isRecovering(phase: RecoveryPhase): boolean {
  return phase === "RENDERER_RECOVERING" || phase === "RESUMING";
}
