/**
 * Sends direct edits without waiting for the answers to earlier ones. Each names the edit before it, or the version
 * that it expects.
 */
import {
  channelOf,
  type DirectEditOptions,
  type DirectEdits,
  type DirectMutationMeta,
  type DirectMutationMethod,
  directMutationAck,
  isSameBinding,
  type SlidesArg,
  type SlidesIpcResult,
} from "../../../pptx-runtime/contract/index.ts";
import type { ShownDeck } from "../../../pptx-runtime/workspace/index.ts";
import { CodedError } from "../../../shared/index.ts";
import { requestFullSync } from "../events/refresh.ts";
import { assertCurrentDocumentBinding, noteOwnEdit, observeRevision, shownDeck } from "../link/binding.ts";
import { invokeBoundControl, unwrap } from "../link/bootstrap.ts";
import type { Binding, Bridge } from "../link/state.ts";
import { enqueueDirectDocumentMutation, enqueueSerializedDocumentMutation } from "./admission.ts";

export function createDirectEdits(bridge: Bridge): DirectEdits {
  const edit = <Answer>(method: DirectMutationMethod, op: object = {}, options?: DirectEditOptions) => {
    const shown = shownDeck(bridge);
    return enqueueDirectDocumentMutation(bridge, (binding) =>
      send<Answer>(bridge, binding, method, op, options, shown),
    );
  };

  const preview = <Answer>(input: SlidesArg<"editTransform">) => {
    const shown = shownDeck(bridge);
    return enqueueSerializedDocumentMutation(bridge, (binding) =>
      send<Answer>(bridge, binding, "editTransform", input, undefined, shown),
    );
  };

  /** A preview isn't committed, so no edit can name it as the one before. It is therefore sent separately. */
  const editTransform = <Answer>(input: SlidesArg<"editTransform">, options?: DirectEditOptions) =>
    input.preview ? preview<Answer>(input) : edit<Answer>("editTransform", input, options);

  return {
    addElement: (input, options) => edit("addElement", input, options),
    editTransform,
    deleteElement: (input, options) => edit("deleteElement", input, options),
    applyTxn: (input) => edit("applyTxn", input),
    beginHistoryBatch: () =>
      enqueueSerializedDocumentMutation(bridge, async () =>
        unwrap(await invokeBoundControl<boolean>(bridge, channelOf("beginHistoryBatch"))),
      ),
    endHistoryBatch: () => edit("endHistoryBatch"),
    undo: () => edit("undo"),
    redo: () => edit("redo"),
  };
}

async function send<Answer>(
  bridge: Bridge,
  binding: Binding,
  method: DirectMutationMethod,
  op: object,
  options?: DirectEditOptions,
  shown?: ShownDeck,
): Promise<Answer> {
  const clientMutationId = `mutation:${crypto.randomUUID()}`;
  const { revision, stateId, directRun } = binding;
  const meta: DirectMutationMeta = {
    clientMutationId,
    clientSequence: ++binding.directMutationSequence,
    ...binding.identity,
    projected: options?.projected === true || undefined,
    shown,
    precondition: directRun
      ? { kind: "after", clientMutationId: directRun.latestId }
      : { kind: "revision", revision, stateId },
  };
  const run = Object.assign(directRun ?? {}, { latestId: clientMutationId });
  binding.directRun = run;
  const endRun = () => binding.directRun === run && delete binding.directRun;

  try {
    const answer = await bridge.line.invoke<SlidesIpcResult<Answer>>(channelOf(method), { op, meta });
    assertCurrentDocumentBinding(bridge, binding, "The direct Slides response");
    const value = unwrap(answer);
    const ack = directMutationAck(value);
    if (ack && !isSameBinding(ack, binding.identity)) {
      throw new CodedError("SLIDES_BINDING_STALE", "The direct Slides acknowledgement binding is invalid");
    }
    if (ack) {
      observeRevision(binding, { revision: ack.revisionAfter, stateId: ack.stateId });
      noteOwnEdit(binding, ack.revisionAfter);
    }
    // The known version now includes this edit, so the next one can name that version.
    if (run.latestId === clientMutationId) endRun();
    return value;
  } catch (error) {
    endRun();
    requestFullSync(bridge, binding, "direct-mutation-failed");
    throw error;
  }
}
