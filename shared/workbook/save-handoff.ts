/** Saves of a captured state. Each has an id, and writes a candidate that the view accepts or discards. */
import { z } from "zod";
import { MIB } from "../index.ts";
import { workbookFileSchema, workbookSaveTargetSchema } from "./file.ts";
import { MAX_SAVE_EDITS, saveProblems, workbookSavePayloadSchema } from "./save.ts";
import { count, digest, filledText, listUpTo, uuid } from "./values.ts";

/** The maximum size of all messages except saves. */
export const MAX_SAVE_HANDOFF_BYTES = 32 * MIB;
/** A save contains all pictures that were inserted since the last one. */
const MAX_SAVE_BYTES = 256 * MIB;

function budgetProblem(value: unknown, limit: number): string | undefined {
  let text: string | undefined;
  try {
    text = JSON.stringify(value);
  } catch {
    return "Save handoff must be JSON serializable.";
  }
  // Most requests are so short that they fit whatever their characters are. The size of a large one is only computed if
  // necessary, since that takes long.
  const fits = text !== undefined && (3 * text.length <= limit || new TextEncoder().encode(text).length <= limit);
  return fits ? undefined : `Save handoff exceeds the ${limit / MIB} MiB wire budget.`;
}

const within = (limit: number) =>
  z.unknown().superRefine((value, context) => {
    const message = budgetProblem(value, limit);
    if (message) context.addIssue({ code: "custom", message });
  });
const withinBudget = within(MAX_SAVE_HANDOFF_BYTES);

const shortId = filledText(256);
const areDistinct = (ids: readonly string[]) => new Set(ids).size === ids.length;

export const saveHandoffSourceSchema = z.strictObject({
  workbookSessionId: shortId,
  rendererEpoch: count,
  sessionId: uuid,
  sha256: digest,
});
export type SaveHandoffSource = z.infer<typeof saveHandoffSourceSchema>;
const source = saveHandoffSourceSchema;

export const saveCaptureSchema = z.strictObject({
  saveId: uuid,
  mutationRevision: count,
  payloadDigest: digest,
  userStateDigest: digest,
});
export type SaveCapture = z.infer<typeof saveCaptureSchema>;

/** A request for a save, with a payload that hasn't been validated. */
export const saveHandoffSchema = z.strictObject({
  source,
  capture: saveCaptureSchema,
  target: z.discriminatedUnion("kind", [
    workbookSaveTargetSchema.extend({ kind: z.literal("current") }),
    z.strictObject({ kind: z.literal("choose-target") }),
  ]),
  promptOnTargetConflict: z.literal(true).optional(),
  intent: z.enum(["edits", "rewrite-baseline"]),
  payload: z.unknown(),
});

export const workbookSaveHandoffRequestSchema = within(MAX_SAVE_BYTES).pipe(
  saveHandoffSchema
    .extend({ payload: workbookSavePayloadSchema })
    .superRefine(({ intent, target, payload }, context) => {
      const mode = intent === "rewrite-baseline" || target.kind === "choose-target" ? "save-as" : "save";
      for (const message of saveProblems({ ...payload, mode }))
        context.addIssue({ code: "custom", message, path: ["payload"] });
    }),
);
export type WorkbookSaveHandoffRequest = z.infer<typeof workbookSaveHandoffRequestSchema>;

export const persistedReceiptSchema = z.strictObject({
  source,
  capture: saveCaptureSchema,
  artifactSha256: digest,
  target: z.strictObject({ path: filledText(4096), expectedDigest: digest.nullable() }),
});
export type PersistedReceipt = z.infer<typeof persistedReceiptSchema>;

export const savedCandidateSchema = z
  .strictObject({
    state: z.literal("available"),
    file: workbookFileSchema.refine(({ sheets }) => sheets.every(({ id }) => id.length <= 256)),
    sheetIdMap: listUpTo(MAX_SAVE_EDITS, z.strictObject({ sourceSheetId: shortId, candidateSheetId: shortId })),
  })
  .refine(({ file, sheetIdMap }) => {
    const ids = new Set(file.sheets.map(({ id }) => id));
    return ids.size === file.sheets.length && sheetIdMap.every((pair) => ids.has(pair.candidateSheetId));
  }, "Candidate sheet IDs must resolve unambiguously in its metadata.")
  .refine(
    ({ sheetIdMap }) =>
      areDistinct(sheetIdMap.map((pair) => pair.sourceSheetId)) &&
      areDistinct(sheetIdMap.map((pair) => pair.candidateSheetId)),
    "Candidate sheet ID mapping must be one-to-one.",
  );
export type SavedCandidate = z.infer<typeof savedCandidateSchema>;

const result = z
  .discriminatedUnion("status", [
    z.strictObject({ status: z.enum(["dialog-canceled", "reload-requested", "commit-unknown"]), saveId: uuid }),
    z.strictObject({ status: z.literal("precommit-failed"), saveId: uuid, code: filledText(128) }),
    z.strictObject({
      status: z.literal("persisted-not-adopted"),
      receipt: persistedReceiptSchema,
      candidate: z.discriminatedUnion("state", [
        savedCandidateSchema,
        z.strictObject({ state: z.enum(["unavailable", "discarded"]) }),
      ]),
    }),
    z.strictObject({
      status: z.literal("adopted"),
      receipt: persistedReceiptSchema,
      candidate: savedCandidateSchema,
      cleanup: z.enum(["complete", "pending"]),
    }),
  ])
  .superRefine((saved, context) => {
    if (!("receipt" in saved) || saved.candidate.state !== "available") return;
    const { file } = saved.candidate;
    if (file.sessionId === saved.receipt.source.sessionId)
      context.addIssue("A candidate needs a distinct baseline session.");
    if (file.sha256 !== saved.receipt.artifactSha256)
      context.addIssue("Candidate metadata must describe the receipt artifact.");
  });
export const saveResultSchema = withinBudget.pipe(result);
export type SaveResult = z.infer<typeof result>;

export const decisionSchema = z.strictObject({ decisionId: uuid, action: z.enum(["accept", "discard"]) });
export type SaveDecision = z.infer<typeof decisionSchema>;

export const saveDecisionRequestSchema = withinBudget.pipe(
  decisionSchema
    .extend({ source, saveId: uuid, candidateSessionId: uuid })
    .refine(
      (request) => request.candidateSessionId !== request.source.sessionId,
      "A decision must address a candidate, not its source baseline.",
    ),
);
export type SaveDecisionRequest = z.infer<typeof saveDecisionRequestSchema>;

export interface RecordedSave {
  readonly decision: SaveDecision | null;
  readonly result: SaveResult;
}

function actionBehind(saved: SaveResult): SaveDecision["action"] | undefined {
  if (saved.status === "adopted") return "accept";
  return "candidate" in saved && saved.candidate.state === "discarded" ? "discard" : undefined;
}

function checkRecorded({ decision, result }: RecordedSave, context: z.RefinementCtx): void {
  if (decision?.action === actionBehind(result)) return;
  context.addIssue(
    decision ? "Recorded decision and save outcome disagree." : "A decided save outcome needs its recorded decision.",
  );
}

export const saveDecisionAckSchema = withinBudget.pipe(
  z
    .strictObject({ status: z.enum(["applied", "replayed", "conflict"]), decision: decisionSchema, result })
    .superRefine(checkRecorded),
);
export type SaveDecisionAck = z.infer<typeof saveDecisionAckSchema>;

export const saveStatusRequestSchema = withinBudget.pipe(
  z.strictObject({ source, saveId: uuid, decisionId: uuid.nullable() }),
);
export type SaveStatusRequest = z.infer<typeof saveStatusRequestSchema>;

export const saveStatusResultSchema = withinBudget.pipe(
  z.discriminatedUnion("status", [
    z.strictObject({ status: z.literal("unknown") }),
    z.strictObject({ status: z.literal("pending"), phase: z.enum(["captured", "building"]) }),
    z
      .strictObject({ status: z.literal("found"), decision: decisionSchema.nullable(), result })
      .superRefine(checkRecorded),
  ]),
);
export type SaveStatusResult = z.infer<typeof saveStatusResultSchema>;
