/** The page's side of a flush. It commits unfinished input, waits for its mutations, and acknowledges. */
import type { InternalRequest } from "../../../pptx-runtime/contract/index.ts";
import { deferred, ended } from "../../../shared/index.ts";
import { assertCurrentDocumentBinding, requireCurrentDocumentBinding } from "../link/binding.ts";
import { getRuntimeBootstrap } from "../link/bootstrap.ts";
import { dispatchInternalSend, invokeInternalBridge } from "../link/internal-calls.ts";
import type { Bridge } from "../link/state.ts";
import { holdMutations } from "./admission.ts";

/** The time after which a flush is cancelled, in case the host's cancellation doesn't arrive. */
const RENDERER_FLUSH_WATCHDOG_MS = 15_000;
const CANCELLED = new Error("The renderer flush was cancelled");

export async function handleRendererFlushRequest(
  bridge: Bridge,
  { handle, reason, expectedRevision }: InternalRequest<"beginRendererFlush">,
): Promise<void> {
  if (bridge.flush) return dispatchInternalSend(bridge, "rendererFlushFailed", { handle, reason: "flush-failed" });

  const cancellation = deferred<never>();
  const over = deferred();
  const flush = { handle, takesEdits: true, cancel: () => cancellation.reject(CANCELLED) };
  const watchdog = setTimeout(flush.cancel, RENDERER_FLUSH_WATCHDOG_MS);
  bridge.flush = flush;

  let failure: InternalRequest<"rendererFlushFailed">["reason"] = "bootstrap-unavailable";
  const step = <Result>(whenFailing: typeof failure, work: () => Result | Promise<Result>) => {
    failure = whenFailing;
    return Promise.race([cancellation.promise, work()]);
  };
  let handler: Bridge["flushHandler"]["current"];
  let isFlushed = false;
  try {
    await step("bootstrap-unavailable", () => getRuntimeBootstrap(bridge));
    handler = bridge.flushHandler.current;
    await step("transient-edit-failed", () => handler?.({ phase: "begin", reason }));

    flush.takesEdits = false;
    const binding = requireCurrentDocumentBinding(bridge);
    await step("mutation-failed", () => holdMutations(bridge, over.promise));
    assertCurrentDocumentBinding(bridge, binding);

    const outcome = handler ? "flushed" : "no-transient-edit";
    const { receipt } = await step("flush-failed", () =>
      invokeInternalBridge(bridge, "applyRendererFlush", { handle, expectedRevision, outcome }),
    );
    dispatchInternalSend(bridge, "rendererFlushAck", { handle, receipt });
    isFlushed = true;
  } catch (error) {
    if (error !== CANCELLED) dispatchInternalSend(bridge, "rendererFlushFailed", { handle, reason: failure });
  }

  clearTimeout(watchdog);
  delete bridge.flush;
  over.resolve();
  // The edits have been committed, so a failure of the page at this point doesn't matter.
  await ended((async () => handler?.({ phase: "end", reason }))());
  if (isFlushed && reason === "close") {
    dispatchInternalSend(bridge, "detachAck", { viewEpoch: bridge.stamp.viewEpoch, handle });
  }
}
