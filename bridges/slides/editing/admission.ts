/** The order of a view's mutations. Each waits for those before it, but a run of direct edits leaves together. */
import { CodedError, ended } from "../../../shared/index.ts";
import { captureDocumentBinding } from "../link/bootstrap.ts";
import type { Binding, Bridge } from "../link/state.ts";

type Mutation<Result> = (binding: Binding) => Promise<Result>;

export async function enqueueSerializedDocumentMutation<Result>(bridge: Bridge, run: Mutation<Result>) {
  // The flush that a switch begins with may still land what is being typed.
  assertNotSwitching(bridge.isChangingBinding && !bridge.flush?.takesEdits);
  delete bridge.directBarrier;
  return admit(bridge, bridge.mutationTail, run);
}

/** Takes its turn, but nothing waits for it: somebody may leave a file dialog open for as long as they like. */
export async function runBesideMutations<Result>(bridge: Bridge, run: Mutation<Result>): Promise<Result> {
  assertNotSwitching(bridge.isChangingBinding);
  return bridge.mutationTail.then(captureDocumentBinding(bridge)).then(run);
}

export async function enqueueDirectDocumentMutation<Result>(bridge: Bridge, run: Mutation<Result>) {
  assertNotSwitching(bridge.isChangingBinding);
  bridge.directBarrier ??= bridge.mutationTail;
  return admit(bridge, bridge.directBarrier, run);
}

/** This isn't part of the chain, since it causes a flush that waits for the chain. */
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

/** Has all that is admitted from here on wait for `end`. Resolves when all from before has settled. */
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
