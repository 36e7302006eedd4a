/**
 * Puts a view's mutations in order. Each waits for the earlier ones, but consecutive direct edits are sent together.
 */
import { CodedError, ended } from "../../../shared/index.ts";
import { captureDocumentBinding } from "../link/bootstrap.ts";
import type { Binding, Bridge } from "../link/state.ts";

type Mutation<Result> = (binding: Binding) => Promise<Result>;

export async function enqueueSerializedDocumentMutation<Result>(bridge: Bridge, run: Mutation<Result>) {
  // At the beginning of a switch, the page is flushed, which may still commit unfinished input.
  assertNotSwitching(bridge.isChangingBinding && !bridge.flush?.takesEdits);
  delete bridge.directBarrier;
  return admit(bridge, bridge.mutationTail, run);
}

/** Runs a mutation after the earlier ones, while later ones don't wait for it. It may have an open file dialog. */
export async function runBesideMutations<Result>(bridge: Bridge, run: Mutation<Result>): Promise<Result> {
  assertNotSwitching(bridge.isChangingBinding);
  return bridge.mutationTail.then(captureDocumentBinding(bridge)).then(run);
}

export async function enqueueDirectDocumentMutation<Result>(bridge: Bridge, run: Mutation<Result>) {
  assertNotSwitching(bridge.isChangingBinding);
  bridge.directBarrier ??= bridge.mutationTail;
  return admit(bridge, bridge.directBarrier, run);
}

/**
 * Changes the document of the view. The change isn't part of the chain of mutations, since it causes a flush that waits
 * for the chain.
 */
export async function runBindingChange<Result>(bridge: Bridge, run: Mutation<Result>): Promise<Result> {
  if (bridge.isChangingBinding || bridge.flush) {
    const code = bridge.isChangingBinding ? "SLIDES_DOCUMENT_SWITCH_ACTIVE" : "SLIDES_RENDERER_FLUSH_ACTIVE";
    throw new CodedError(code, "演示文稿正在切换或收尾，请稍后重试");
  }
  bridge.isChangingBinding = true;
  try {
    return await bridge.mutationTail.then(captureDocumentBinding(bridge)).then(run);
  } finally {
    bridge.isChangingBinding = false;
  }
}

/** Makes all later mutations wait for `end`. Resolves when the earlier ones have settled. */
export function holdMutations(bridge: Bridge, end: Promise<unknown>): Promise<unknown> {
  const earlier = bridge.mutationTail;
  bridge.mutationTail = Promise.all([earlier, end]);
  delete bridge.directBarrier;
  return earlier;
}

function assertNotSwitching(isSwitching: boolean): void {
  if (isSwitching) throw new CodedError("SLIDES_DOCUMENT_SWITCH_ACTIVE", "正在切换演示文稿，请等待切换完成");
}

function admit<Result>(bridge: Bridge, turn: Promise<unknown>, run: Mutation<Result>): Promise<Result> {
  const result = turn.then(captureDocumentBinding(bridge)).then(run);
  bridge.mutationTail = bridge.mutationTail.then(() => ended(result));
  // The error is reported to the caller, who may start waiting for it later.
  void ended(result);
  return result;
}
