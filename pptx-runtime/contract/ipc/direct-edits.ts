/** The page's most frequent edits. They bypass the API service and are sent without waiting for each other. */
import { z } from "zod";
import { isRecord } from "../../../shared/index.ts";
import type { TxnResult } from "../../ops/index.ts";
import { type BindingIdentity, identityFields, index, ordinal, parserOf, prefixedUuid, shownDeck } from "./binding.ts";

export const DIRECT_MUTATION_METHODS = [
  "addElement",
  "editTransform",
  "deleteElement",
  "applyTxn",
  "undo",
  "redo",
  "endHistoryBatch",
] as const;

export type DirectMutationMethod = (typeof DIRECT_MUTATION_METHODS)[number];

const clientMutationId = prefixedUuid("mutation");

const directMutationSchema = z.strictObject({
  op: z.custom<Record<string, unknown>>(isRecord),
  meta: z.strictObject({
    clientMutationId,
    clientSequence: ordinal,
    ...identityFields,
    /** Whether the page already shows the edit. */
    projected: z.literal(true).optional(),
    shown: shownDeck.optional(),
    precondition: z.discriminatedUnion("kind", [
      z.strictObject({ kind: z.literal("revision"), revision: index, stateId: z.string().max(256) }),
      z.strictObject({ kind: z.literal("after"), clientMutationId }),
    ]),
  }),
});

export type DirectMutationRequest = z.infer<typeof directMutationSchema>;
export type DirectMutationMeta = DirectMutationRequest["meta"];

export const parseDirectMutation = parserOf(directMutationSchema);

export interface DirectMutationAck extends BindingIdentity {
  readonly clientMutationId: string;
  readonly clientSequence: number;
  readonly revisionBefore: number;
  readonly revisionAfter: number;
  readonly stateId: string;
  readonly affectedSlideIds: readonly string[];
  readonly renderImpact: "slide" | "deck";
}

export interface HistoryBatchAck extends DirectMutationAck {
  /** The snapshot's id for `aiSnapshotRestore`. Undefined if the batch has changed nothing. */
  readonly snapshotId?: number;
}

export interface AddElementAnswer {
  readonly sourceId: string;
  readonly ack: DirectMutationAck;
}

export type ApplyTxnAnswer = { readonly failures?: readonly { readonly index: number; readonly error: string }[] } & (
  | {
      readonly applied: true;
      readonly records: readonly { op: string; target?: string; created?: readonly string[] }[];
      readonly ack: DirectMutationAck;
    }
  | { readonly applied: false; readonly dryRun?: true; readonly plan?: TxnResult["plan"] }
);

const parseAck = parserOf(
  z.object({ ...identityFields, clientMutationId: z.string(), revisionAfter: index, stateId: z.string() }),
);

/** The commit that an answer reports. Undefined if the edit applied nothing. */
export function directMutationAck(answer: unknown) {
  return parseAck(isRecord(answer) && isRecord(answer.ack) ? answer.ack : answer);
}
