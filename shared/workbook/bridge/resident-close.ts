/**
 * The messages with which the host closes a workbook's view in the background, to free memory. In names, that is a
 * "resident close": until then, the view is resident in memory.
 */
import { z } from "zod";
import {
  type WorkbookSaveEditsAbort,
  type WorkbookSaveEditsBegin,
  type WorkbookSaveEditsChunk,
  workbookSaveEditsAbortSchema,
  workbookSaveEditsBeginSchema,
  workbookSaveEditsChunkSchema,
} from "../save.ts";
import {
  persistedReceiptSchema,
  type SaveHandoffSource,
  saveHandoffSourceSchema,
  type WorkbookSaveHandoffRequest,
  workbookSaveHandoffRequestSchema,
} from "../save-handoff.ts";
import { count, digest, parseOrRefuse, uuid } from "../values.ts";

const REFUSAL = "Invalid resident close payload";

const residentClosePhaseSchema = z.enum(["status", "prepare", "save", "verify", "release"]);
export type ResidentClosePhase = z.infer<typeof residentClosePhaseSchema>;

const residentCloseStateSchema = z.enum(["clean", "dirty", "blocked", "unknown", "released"]);
export type ResidentCloseState = z.infer<typeof residentCloseStateSchema>;

export const RESIDENT_CLOSE_REASONS = [
  "not-ready",
  "busy",
  "active-cell-editor",
  "source-changed",
  "state-unavailable",
  "mutation-reserved",
  "commit-failed",
  "save-failed",
  "save-unknown",
  "checkpoint-changed",
  "receipt-mismatch",
  "release-failed",
] as const;
export type ResidentCloseReason = (typeof RESIDENT_CLOSE_REASONS)[number];

const requestSchema = z.strictObject({
  protocolVersion: z.literal(1),
  attemptId: uuid,
  phase: residentClosePhaseSchema,
  source: saveHandoffSourceSchema,
});
export type ResidentCloseRequest = z.infer<typeof requestSchema>;

const sourceKeys = ["workbookSessionId", "rendererEpoch", "sessionId", "sha256"] as const;
export const isSameSaveSource = (one: SaveHandoffSource, other: SaveHandoffSource): boolean =>
  sourceKeys.every((key) => one[key] === other[key]);

const replySchema = requestSchema
  .extend({
    state: residentCloseStateSchema,
    mutationRevision: count,
    userStateDigest: digest.nullable(),
    receipt: persistedReceiptSchema.nullable(),
    reason: z.enum(RESIDENT_CLOSE_REASONS).optional(),
  })
  .refine(({ phase, state }) => (phase === "release" ? state !== "clean" && state !== "dirty" : state !== "released"))
  .refine(({ state, userStateDigest }) => (state !== "clean" && state !== "dirty") || userStateDigest !== null)
  .refine(
    ({ phase, source, receipt }) =>
      !receipt || (phase !== "status" && phase !== "prepare" && isSameSaveSource(receipt.source, source)),
  );
export type ResidentCloseReply = z.infer<typeof replySchema>;

export const parseResidentCloseRequest = (value: unknown): ResidentCloseRequest =>
  parseOrRefuse(requestSchema, value, REFUSAL);
export const parseResidentCloseReply = (value: unknown): ResidentCloseReply =>
  parseOrRefuse(replySchema, value, REFUSAL);

export interface ResidentSaveRequest {
  readonly attemptId: string;
  readonly request: WorkbookSaveHandoffRequest;
}

export type ResidentTransferRequest = { readonly attemptId: string } & (
  | { readonly kind: "begin"; readonly request: WorkbookSaveEditsBegin }
  | { readonly kind: "chunk"; readonly request: WorkbookSaveEditsChunk }
  | { readonly kind: "abort"; readonly request: WorkbookSaveEditsAbort }
);

const attempt = z.strictObject({ attemptId: uuid, request: z.unknown() });

/** Errors of the save handoff itself are reported with their own messages. */
export function parseResidentSaveRequest(value: unknown): ResidentSaveRequest {
  const { attemptId, request } = parseOrRefuse(attempt, value, REFUSAL);
  return { attemptId, request: workbookSaveHandoffRequestSchema.parse(request) };
}

const transfer = attempt.extend({ kind: z.enum(["begin", "chunk", "abort"]) });

export function parseResidentTransferRequest(value: unknown): ResidentTransferRequest {
  const { attemptId, kind, request } = parseOrRefuse(transfer, value, REFUSAL);
  if (kind === "begin") return { attemptId, kind, request: workbookSaveEditsBeginSchema.parse(request) };
  if (kind === "chunk") return { attemptId, kind, request: workbookSaveEditsChunkSchema.parse(request) };
  return { attemptId, kind, request: workbookSaveEditsAbortSchema.parse(request) };
}
