/** The questions that are asked when a document is closed, and their possible answers. */
import { z } from "zod";
import { MAX_REASON_LENGTH, ofKind, text } from "./fields.ts";

const decision = z.enum(["save", "discard"]);

const closeFailure = z
  .strictObject({
    decision,
    stage: z.enum(["persist", "clean-close", "release"]),
    /** What happened with the document. */
    outcome: z.enum(["not-applied", "saved", "discarded", "unknown"]),
    code: z.string().regex(/^[A-Z][A-Z0-9_]{0,63}$/),
    retryable: z.boolean(),
    canReturnToEditor: z.boolean(),
  })
  .refine((it) => it.outcome !== "unknown" || (!it.retryable && !it.canReturnToEditor))
  .refine((it) => it.outcome !== "discarded" || (it.decision === "discard" && !it.canReturnToEditor))
  .refine((it) => it.outcome !== "saved" || it.decision === "save")
  .refine((it) => it.stage !== "release" || !it.canReturnToEditor);

/** In the phase "close", nothing more is written. */
export const processing = ofKind("processing", { decision, phase: z.enum(["persist", "close"]).optional() });
export const closeFailed = ofKind("close-failed", { failure: closeFailure });

export const closeDialogState = z.discriminatedUnion("kind", [
  ofKind("decision-required", {}),
  ofKind("task-close-confirm", {}),
  processing,
  closeFailed,
  ofKind("failed", { reason: text(MAX_REASON_LENGTH) }),
  ofKind("blocked", { reason: text(MAX_REASON_LENGTH), cancellable: z.boolean() }),
]);

export const closeDialogRequest = z.strictObject({
  requestId: text(128),
  state: closeDialogState,
  /** The class list of the conversation page's root element, and the name of its theme. */
  themeClass: z.string().max(256),
  theme: z.string().max(64),
});

export const closeDialogAction = z.enum([
  "confirm",
  "save",
  "discard",
  "cancel",
  "wait",
  "cancel-operation",
  "retry",
  "inspect",
]);

export const closeDialogChoice = z.strictObject({ requestId: text(128), action: closeDialogAction });

export type CloseDecision = z.infer<typeof decision>;
export type PptxCloseFailure = z.infer<typeof closeFailure>;
export type PptxCloseDialogState = z.infer<typeof closeDialogState>;
export type PptxCloseDialogRequest = z.infer<typeof closeDialogRequest>;
export type PptxCloseDialogAction = z.infer<typeof closeDialogAction>;

export const CLOSE_DIALOG_CHANNELS = { request: "pptx-close-dialog:request", action: "pptx-close-dialog:action" };

/** The global variable `pptxCloseDialog` of the dialog's page. */
export interface PptxCloseDialogBridge {
  /** A listener that subscribes late receives the latest request at once. */
  subscribe(listener: (request: PptxCloseDialogRequest) => void): () => void;
  choose(requestId: string, action: PptxCloseDialogAction): void;
}

export function isPptxCloseFailure(value: unknown): value is PptxCloseFailure {
  return closeFailure.safeParse(value).success;
}

export function isPptxCloseDialogRequest(value: unknown): value is PptxCloseDialogRequest {
  return closeDialogRequest.safeParse(value).success;
}

export function allowsPptxCloseDialogAction(state: PptxCloseDialogState, action: PptxCloseDialogAction): boolean {
  switch (state.kind) {
    case "decision-required":
      return action === "save" || action === "discard" || action === "cancel";
    case "task-close-confirm":
      return action === "confirm" || action === "cancel";
    case "processing":
      return false;
    case "close-failed":
      if (action === "retry") return state.failure.retryable;
      return action === "inspect" || (action === "cancel" && state.failure.canReturnToEditor);
    case "failed":
      return action === "cancel";
    case "blocked":
      return action === "wait" || action === "cancel" || (action === "cancel-operation" && state.cancellable);
  }
}

/** The state in which a decision is carried out, for the first time or again after a failure. */
export function processingState(decision: CloseDecision, earlier?: PptxCloseFailure): z.infer<typeof processing> {
  const hasWriting = decision === "save" && earlier?.outcome !== "saved";
  return { kind: "processing", decision, phase: hasWriting ? "persist" : "close" };
}
