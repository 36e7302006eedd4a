/** The order of a view's mutations. Each waits for those before it, but a run of direct edits leaves together. */
import { CodedError, ended } from "../../../shared/index.ts";
import { captureDocumentBinding } from "../link/bootstrap.ts";
import type { Binding, Bridge } from "../link/state.ts";

type Mutation<Result> = (binding: Binding) => Promise<Result>;

export async function enqueueSerializedDocumentMutation<Result>(bridge: Bridge, run: Mutation<Result>) {
  // The flush that a switch begins with may still land what is being typed.
  assertAdmitting(bridge, bridge.isChangingBinding && !bridge.flush);
  delete bridge.directBarrier;
  return admit(bridge, bridge.mutationTail, run);
}

export async function enqueueDirectDocumentMutation<Result>(bridge: Bridge, run: Mutation<Result>) {
  assertAdmitting(bridge, bridge.isChangingBinding);
  bridge.directBarrier ??= bridge.mutationTail;
  return admit(bridge, bridge.directBarrier, run);
}

/** It stays out of the chain, since the flush that it sets off waits for the chain. */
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

function assertAdmitting({ flush }: Bridge, isSwitching: boolean): void {
  if (isSwitching) throw new CodedError("SLIDES_DOCUMENT_SWITCH_ACTIVE", "正在切换演示文稿，请等待切换完成");
  if (flush?.isAdmissionClosed) {
    throw new CodedError("SLIDES_RENDERER_FLUSH_ACTIVE", "The renderer is flushing pending edits");
  }
}

function admit<Result>(bridge: Bridge, turn: Promise<unknown>, run: Mutation<Result>): Promise<Result> {
  const result = turn.then(captureDocumentBinding(bridge)).then(run);
  bridge.mutationTail = bridge.mutationTail.then(() => ended(result));
  // Its failure is the caller's, who may be slow to ask.
  void ended(result);
  return result;
}
