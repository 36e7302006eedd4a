/** Carries out edits. Each is admitted on arrival, queued on its document's chain, staged on a fork, and published. */
import { compact } from "../../../shared/index.ts";
import { type EditScript, mapScriptOps, type OpRecord, type TxnIsolation, type TxnResult } from "../../ops/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { invalidRequest } from "../errors.ts";
import { type DocumentSnapshot, snapshotOf } from "../reading/queries.ts";
import { slideRenderer } from "../rendering/render-slide.ts";
import type { MutationReceipt, OutboxEvent, StageResult } from "../scheduler/records.ts";
import { assertWritableOperation } from "../session/admission.ts";
import { newId, runWrite } from "../session/operations.ts";
import type { Access } from "../session/records.ts";
import { saveOwnerOf, type Workspace } from "../session/workspace.ts";
import { fitTexts } from "./autofit/fit-texts.ts";
import { withColumnLooks } from "./column-looks.ts";
import { draftOf } from "./drafts.ts";
import { asOwnStep, assertKeepsTexts, followOwnWrite } from "./known-texts.ts";
import { type PageScope, validatePageMutation } from "./page-scope.ts";
import { includingReplacedStep, renderChangeOf } from "./render-change.ts";
import { opsForPresentDeck, type ShownDeck } from "./shown-deck.ts";

/** The revision that a write was computed against. A function is asked once, when the write's turn has come. */
export type ExpectedRevision = number | (() => number | Promise<number>);

interface Batch {
  readonly commands: readonly OpRecord[];
  readonly isolation?: TxnIsolation;
  readonly dryRun?: boolean;
  /** The run or compound operation under which the caller holds the document. */
  readonly runId?: string;
  /** A single undo takes back this step together with the last one. Ignored under a `runId`. */
  readonly continuesLastStep?: boolean;
  /** A model wrote the text for a person, who doesn't see it being typed. It is fitted as an agent's text is. */
  readonly isByModel?: boolean;
  /** Texts that the commands don't name keep their sizes, even if those like them shrink. */
  readonly keepsOthers?: boolean;
  /** The view under which the caller edits the masters. */
  readonly masterViewToken?: string;
  /** The view that already shows the change. */
  readonly projectedViewToken?: string;
  /** What the person saw. The commands name slides by their places there, and are directed to these slides. */
  readonly shown?: ShownDeck;
}

type DocumentBatch = Batch & { readonly expectedRevision: ExpectedRevision; readonly slideId?: undefined };
export type BatchRequest = DocumentBatch | (Batch & PageScope & { readonly expectedRevision?: ExpectedRevision });

export interface EditScriptRequest extends Pick<Batch, "runId" | "shown" | "keepsOthers"> {
  readonly script: EditScript;
  readonly expectedRevision: ExpectedRevision;
}

/**
 * The receipt of a batch. Ops that the executor rejects are no error: the receipt says "no-change", and its transaction
 * lists the failures.
 */
export interface BatchReceipt extends MutationReceipt {
  readonly transaction: TxnResult;
  /** The document after a batch that was bound to a page. */
  readonly committedSnapshot?: DocumentSnapshot;
}

export function mutateBatch(workspace: Workspace, accessToken: string, request: BatchRequest): Promise<BatchReceipt> {
  return runWrite(workspace, accessToken, {
    operationId: newId("mutation"),
    admit: (access) => assertWritableOperation(workspace, access, request.masterViewToken),
    async run(access) {
      if (request.slideId === undefined) {
        const revision = await resolveRevision(request.expectedRevision);
        return executeBatch(workspace, access, request, revision);
      }
      const commands = validatePageMutation(access.document, request, request.commands);
      const receipt = await executeBatch(workspace, access, { ...request, commands }, access.document.revision);
      return { ...receipt, committedSnapshot: snapshotOf(workspace, access) };
    },
  });
}

/** Applies one op, and throws if it is rejected. */
export async function mutate(
  workspace: Workspace,
  accessToken: string,
  { command, ...options }: Pick<DocumentBatch, "expectedRevision" | "shown"> & { readonly command: OpRecord },
): Promise<MutationReceipt> {
  const batch = { ...options, commands: [command] };
  const { transaction, ...receipt } = await mutateBatch(workspace, accessToken, batch);
  if (transaction.applied) return receipt;
  throw invalidRequest(transaction.failures?.map(({ error }) => error).join("\n") ?? "The transaction was rejected");
}

/** Replaces the last step by a batch, as when a paste is repeated with other options. */
export function replaceLastMutationBatch(
  workspace: Workspace,
  accessToken: string,
  request: Omit<DocumentBatch, "runId">,
): Promise<BatchReceipt> {
  return runWrite(workspace, accessToken, {
    operationId: newId("replace-last-mutation"),
    admit: (access) => assertWritableOperation(workspace, access, request.masterViewToken),
    run: async (access) =>
      executeBatch(workspace, access, request, await resolveRevision(request.expectedRevision), "replaceLast"),
  });
}

export function mutateEditScript(
  workspace: Workspace,
  accessToken: string,
  { script, expectedRevision, ...options }: EditScriptRequest,
): Promise<BatchReceipt> {
  return runWrite(workspace, accessToken, {
    operationId: newId("edit-script"),
    async run(access) {
      const revision = await resolveRevision(expectedRevision);
      const commands = mapScriptOps(access.document.state.opened, script);
      return executeBatch(workspace, access, { ...options, commands, isByModel: true }, revision);
    },
  });
}

/** Takes back the last step, or under a run the last step within it. */
export function undo(
  workspace: Workspace,
  accessToken: string,
  expected: ExpectedRevision,
  runId?: string,
): Promise<MutationReceipt> {
  return undoOrRedo(workspace, accessToken, expected, "undo", runId);
}

export function redo(
  workspace: Workspace,
  accessToken: string,
  expected: ExpectedRevision,
  runId?: string,
): Promise<MutationReceipt> {
  return undoOrRedo(workspace, accessToken, expected, "redo", runId);
}

function undoOrRedo(
  workspace: Workspace,
  ownerToken: string,
  expected: ExpectedRevision,
  direction: "undo" | "redo",
  runId: string | undefined,
): Promise<MutationReceipt> {
  return runWrite(workspace, ownerToken, {
    operationId: newId(direction),
    async run(access) {
      const requester = compact({ ownerToken, runId, isPersons: isPersons(access) });
      const revision = await resolveRevision(expected);
      const receipt = asOwnStep(access, () => workspace.scheduler[direction](access.document, revision, requester));
      if (runId === undefined) moveRunStartHere(access);
      return receipt;
    },
  });
}

export function isPersons({ actor }: Access): boolean {
  return actor.kind === "human";
}

/**
 * Moves the starting point of an agent's run to the present after a person has changed the document, so that a cancel
 * keeps the person's change.
 */
function moveRunStartHere(access: Access): void {
  const { document } = access;
  if (!document.transactionStart || !isPersons(access)) return;
  const { revision, stateId, state } = document;
  document.transactionStart = { revision, stateId, state, mutationOwner: saveOwnerOf(access) };
}

async function resolveRevision(expected: ExpectedRevision): Promise<number> {
  return typeof expected === "function" ? expected() : expected;
}

async function executeBatch(
  workspace: Workspace,
  access: Access,
  { commands, shown, isolation, dryRun, runId, isByModel, keepsOthers, continuesLastStep, projectedViewToken }: Batch,
  expectedRevision: number,
  step: "mutate" | "replaceLast" = "mutate",
): Promise<BatchReceipt> {
  const ops = shown ? opsForPresentDeck(access, shown, commands) : commands;
  const { token: ownerToken, document, fitWidthPx } = access;
  let transaction: TxnResult = { applied: false };
  let written: [DocumentState, DocumentState] | undefined;

  const isByHand = isPersons(access) && runId === undefined && !isByModel;

  const stage = (base: DocumentState): StageResult => {
    const edited = draftOf(base, { ops: isByHand ? ops : withColumnLooks(ops, base.opened), isolation, dryRun });
    transaction = edited.transaction;
    if (!edited.draft) return { kind: "no-change" };

    const render = slideRenderer(workspace, fitWidthPx, document.documentId);
    const fitted = fitTexts(edited.draft, base, render, isByHand, keepsOthers);
    assertKeepsTexts(access, base, fitted.draft);
    const records = [...(transaction.records ?? []), ...fitted.records];
    transaction = { ...transaction, records };
    written = [base, fitted.draft];
    const change = renderChangeOf(records, fitted.draft);
    const payload = step === "mutate" ? change : includingReplacedStep(change, document.state, fitted.draft);
    const changed = compact<OutboxEvent>({ kind: "document-changed", payload, projectedViewToken });
    return {
      kind: "staged",
      draft: { ...fitted.draft, dirty: true },
      eventOutbox: [changed, { kind: "history-changed" }],
    };
  };

  const request = { ownerToken, runId, expectedRevision, continuesLastStep, isPersons: isPersons(access), stage };
  const receipt = await workspace.scheduler[step](document, request);
  if (written) followOwnWrite(access, ...written);
  if (runId === undefined && receipt.kind === "committed") moveRunStartHere(access);
  return { ...receipt, transaction };
}
