/** Describes why a close failed, how far it came, and how the caller can go on. */

import { causesOf, type WriteObstacle, writeObstacle } from "../../../machine/index.ts";
import { CodedError, errorCode, isOneOf } from "../../../shared/index.ts";
import type { PersistenceHealth } from "../../persistence/index.ts";

export type CloseDecision = "save" | "discard";

/** Codes of failures after which nobody knows whether the file was written. */
const UNCERTAIN_CODES = ["PERSISTENCE_COMMIT_UNCERTAIN", "PERSISTENCE_QUARANTINED"] as const;
/** The codes of failures that would happen again in a retry. */
const DOMAIN_CODES = ["EXTERNAL_MODIFICATION", "SERIALIZATION_FAILED"] as const;

type CloseFailureCode =
  (typeof UNCERTAIN_CODES)[number] | (typeof DOMAIN_CODES)[number] | WriteObstacle | "PERSISTENCE_FAILED";

export interface CloseProgress {
  readonly decision: CloseDecision;
  readonly stage: "persist" | "clean-close" | "release";
  readonly outcome: "not-applied" | "saved" | "discarded";
}

export interface CloseFailure extends Omit<CloseProgress, "outcome"> {
  readonly outcome: CloseProgress["outcome"] | "unknown";
  readonly code: CloseFailureCode;
  readonly retryable: boolean;
  readonly canReturnToEditor: boolean;
}

const CODE_OF_HEALTH: Record<PersistenceHealth, CloseFailureCode | undefined> = {
  healthy: undefined,
  "commit-uncertain": "PERSISTENCE_COMMIT_UNCERTAIN",
  quarantined: "PERSISTENCE_QUARANTINED",
};

export class CloseOperationError extends CodedError<CloseFailureCode> {
  readonly closeFailure: CloseFailure;

  constructor(cause: unknown, { decision, stage, outcome }: CloseProgress, health: PersistenceHealth = "healthy") {
    const code = CODE_OF_HEALTH[health] ?? classifyCode(cause);
    super(code, "未能完成演示文稿关闭", { cause });
    const isUncertain = isOneOf(code, UNCERTAIN_CODES);
    this.closeFailure = {
      decision,
      stage,
      outcome: isUncertain ? "unknown" : outcome,
      code,
      retryable: !isUncertain && !isOneOf(code, DOMAIN_CODES),
      canReturnToEditor: !isUncertain && stage !== "release" && outcome !== "discarded",
    };
  }
}

/**
 * Picks the code to report: an uncertain one anywhere among the causes, else the outermost domain code, else the
 * innermost code of the system.
 */
function classifyCode(error: unknown): CloseFailureCode {
  const codes = causesOf(error).map(errorCode);
  return (
    codes.find((code) => isOneOf(code, UNCERTAIN_CODES)) ??
    codes.find((code) => isOneOf(code, DOMAIN_CODES)) ??
    writeObstacle(error) ??
    "PERSISTENCE_FAILED"
  );
}
