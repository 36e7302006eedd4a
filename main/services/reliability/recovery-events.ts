import { createReliabilityEnvelope, type ReliabilityEnvelope } from "@quorvel/reliability";

export const RECOVERY_CAUSE_CODES = {
  suspendEntered: "OS_SUSPEND",
  resumeEntered: "OS_RESUME",
  webResumeAck: "WEB_RESUME_ACK",
  rendererGone: "RENDERER_GONE",
  loadFailure: "LOAD_FAILURE",
  blankScreen: "BLANK_SCREEN",
  recoveryComplete: "RECOVERY_COMPLETE",
  handshakeComplete: "HANDSHAKE_COMPLETE",
  handshakeTimeout: "HANDSHAKE_TIMEOUT",
  budgetExhausted: "RECOVERY_BUDGET_EXHAUSTED",
  actionRequired: "ACTION_REQUIRED",
  manualRetry: "MANUAL_RETRY",
  backendRecoveryRequested: "BACKEND_RECOVERY_REQUESTED",
  backendControlledSucceeded: "BACKEND_RECOVERY_SUCCEEDED",
  backendFullStackFallback: "BACKEND_RECOVERY_FULL_STACK",
  backendBudgetExhausted: "BACKEND_RECOVERY_BUDGET_EXHAUSTED",
} as const;

export interface RecoveryEvent {
  readonly stage: `recovery.${"suspend" | "resume" | "renderer" | "result" | "backend"}`;
  readonly causeCode: (typeof RECOVERY_CAUSE_CODES)[keyof typeof RECOVERY_CAUSE_CODES];
  readonly terminal: boolean;
  readonly launchId: string;
  readonly buildVersion: string;
  readonly desktopRecoveryId?: string | null;
  readonly payload?: Readonly<Record<string, unknown>>;
}

export function buildRecoveryEventEnvelope(event: RecoveryEvent): ReliabilityEnvelope {
  const { stage, causeCode, terminal, launchId, buildVersion, desktopRecoveryId, payload } = event;
  return createReliabilityEnvelope({
    eventType: "recovery",
    component: "desktop",
    stage,
    causeCode,
    terminal,
    ...(terminal && { terminalOwner: "system" }),
    launchId,
    buildVersion,
    ...(desktopRecoveryId && { desktopRecoveryId }),
    ...(payload && { payload }),
  });
}
