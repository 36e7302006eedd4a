import { expect, onTestFinished, test, vi } from "vitest";
import { FLUSH_TIMEOUT_MS, RendererFlushHandshake } from "./handshake.ts";

test.each([
  { requiresDetach: false, detachEpoch: "stale", outcome: "done" },
  { requiresDetach: true, detachEpoch: "epoch", outcome: "done" },
  { requiresDetach: true, detachEpoch: "stale", outcome: "The renderer flush acknowledgement timed out" },
])(
  "a flush that requires detaching ($requiresDetach), acknowledged for the epoch '$detachEpoch', ends with: $outcome",
  async ({ requiresDetach, detachEpoch, outcome }) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const handshake = new RendererFlushHandshake("handle", "epoch", requiresDetach);
    expect(handshake.acknowledge("flush", "other", "epoch")).toBe(false);
    expect(handshake.acknowledge("flush", "handle", "epoch")).toBe(true);
    handshake.acknowledge("detach", "handle", detachEpoch);
    vi.advanceTimersByTime(FLUSH_TIMEOUT_MS);
    expect(await handshake.done.then(() => "done").catch((error) => error.message)).toBe(outcome);
    expect(handshake.acknowledge("detach", "handle", "epoch")).toBe(false);
  },
);
