/** The results of the steps of a quit, a restart or an update. */
import type { BlockingOperation, ContinueAction, QuiesceStatus } from "../../../../pptx-runtime/workspace/index.ts";

export type LifecycleIntent = "quit" | "restart" | "install-update" | "os-shutdown";

export type LifecycleAction = Exclude<ContinueAction, { kind: "reevaluate" }>;

/** The result of a step. If it is "cancelled" or "failed", everything was undone. */
export type SlidesLifecycleResult =
  | QuiesceStatus
  | { readonly status: "cancelled"; readonly handle: string }
  | { readonly status: "failed"; readonly handle: string; readonly reason: string };

/** The handle and the permit for a host without open documents, or one that has ended. */
export const ALREADY_DISPOSED = "already-disposed";
export const NOTHING_TO_CLOSE: SlidesLifecycleResult = {
  status: "ready",
  handle: ALREADY_DISPOSED,
  permit: ALREADY_DISPOSED,
};

export type AttemptResult = { readonly attemptId: string } & (
  | { readonly kind: "ready"; readonly permit: string }
  | { readonly kind: "decision-required"; readonly handle: string; readonly dirtyDocumentIds: readonly string[] }
  | { readonly kind: "blocked"; readonly handle: string; readonly operations: readonly BlockingOperation[] }
  | { readonly kind: "cancelled" }
  | { readonly kind: "failed"; readonly reason: string }
);

export function toAttemptResult(attemptId: string, gate: SlidesLifecycleResult): AttemptResult {
  switch (gate.status) {
    case "ready":
      return { attemptId, kind: gate.status, permit: gate.permit };
    case "decision-required":
      return { attemptId, kind: gate.status, handle: gate.handle, dirtyDocumentIds: gate.dirtyDocumentIds };
    case "blocked":
      return { attemptId, kind: gate.status, handle: gate.handle, operations: gate.operations };
    case "cancelled":
      return { attemptId, kind: gate.status };
    case "failed":
      return { attemptId, kind: gate.status, reason: gate.reason };
  }
}
