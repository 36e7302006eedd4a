/** Builds the results of tools. Every failure is a result marked as an error, never an error of the protocol. */
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { TELLS_CHANGES } from "../../../shared/agent-tools/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";
import { serverErrorPayload } from "../errors.ts";
import type { OperationReceipt } from "../mutation-receipt.ts";
import { compactRecords } from "./compact-records.ts";

export type ToolResult = CallToolResult;

/** An error whose text is the complete result of the call. */
export class ToolRefusal extends Error {
  readonly tellsChanges: boolean;

  constructor(message: string, { tellsChanges = false } = {}) {
    super(message);
    this.tellsChanges = tellsChanges;
  }
}

const RECOVERY_GUIDANCE: Readonly<Record<string, string>> = {
  STALE_REVISION:
    "Another write landed first. Read the deck (get_deck_outline) to confirm its state is what you expect, then retry with expectedRevision set to the current revision and a NEW requestId.",
  DOCUMENT_BUSY:
    "A transaction still holds the document. Wait for in-flight writes or the AI run step to finish, read the current revision, then retry with a NEW requestId.",
};

export function ok(text: string): ToolResult {
  return { content: [{ type: "text", text }] };
}

/** A result with these fields as JSON. Undefined ones are left out. */
export function okJson(fields: unknown, suffix = ""): ToolResult {
  return ok(JSON.stringify(fields, null, 2) + suffix);
}

export function fail(text: string): ToolResult {
  return { ...ok(text), isError: true };
}

/**
 * Marks a result that reports changes which the agent doesn't know yet, such as the person's. The agent can't write
 * again before it has read the result.
 */
export function tellingChanges(result: ToolResult): ToolResult {
  return { ...result, _meta: { [TELLS_CHANGES]: true } };
}

/** A list for an answer. An empty one is left out. */
export function ifAny<Item>(items: readonly Item[]): readonly Item[] | undefined {
  return items.length > 0 ? items : undefined;
}

interface MetadataExtras {
  /** The page whose fields are included. */
  readonly slideId?: string;
  readonly slideIds?: readonly string[];
  readonly layoutAudit?: { readonly scope: "page"; readonly issues: readonly string[] };
}

/** The session-meta block, from which an agent takes the revision for its next write. */
export function metadata(snapshot: DeckSnapshot, { slideId, slideIds, layoutAudit }: MetadataExtras = {}): string {
  const { documentId, revision, stateId, fingerprint, hasTranslatableText, aiRun } = snapshot;
  const slideIndex = slideId === undefined ? -1 : snapshot.slideIds.indexOf(slideId);
  const page = slideIndex < 0 ? {} : { slideId, slideIndex, slideRevision: snapshot.slideRevisions[slideIndex] };
  const fields = {
    documentId,
    revision,
    stateId,
    fingerprint,
    ...page,
    slideIds,
    hasTranslatableText,
    aiRun,
    layoutAudit,
  };
  return `\n<session-meta>${JSON.stringify(fields)}</session-meta>`;
}

export function failedMutation({ mutation, snapshot }: Written, fallback = "transaction rejected"): ToolRefusal {
  const failures = mutation.transaction.failures ?? [fallback];
  return new ToolRefusal(JSON.stringify({ applied: false, status: "rejected", failures }) + metadata(snapshot));
}

/**
 * Turns an error into a result. With a receipt, the call changed the document before it failed, and the agent must not
 * repeat it.
 */
export function asError(error: unknown, receipt?: OperationReceipt): ToolResult {
  if (error instanceof ToolRefusal)
    return error.tellsChanges ? tellingChanges(fail(error.message)) : fail(error.message);
  const payload = serverErrorPayload(error);
  if (!receipt) {
    const failure = fail(JSON.stringify({ error: payload, guidance: RECOVERY_GUIDANCE[payload.code] }));
    return payload.code === "CHANGED_BY_PERSON" ? tellingChanges(failure) : failure;
  }

  // The receipt's record of the ops is left out, since it can contain the bytes of pictures.
  const { transaction, ...effect } = receipt;
  const outcome = transaction && { failures: transaction.failures ?? [], records: compactRecords(transaction.records) };
  const isPartial = Boolean(outcome?.failures.length);
  return ok(
    JSON.stringify({
      applied: true,
      status: isPartial ? "partial" : "applied",
      ...outcome,
      effect: { status: "committed", ...effect, transaction: outcome && { applied: true, ...outcome } },
      diagnosticsError: payload,
      guidance: isPartial
        ? "The successful operations committed. Do not repeat the whole batch; inspect failures and retry only failed operations with a new requestId."
        : "The operation completed. Do not repeat it; read the document to inspect the result.",
    }),
  );
}
