import { expect, test } from "vitest";
import { PPTX_SURFACE_MODE_SWITCH } from "../../shared/desktop/index.ts";
import type { SurfaceControlRequest } from "../../shared/surfaces/index.ts";
import { createPptxSurfaceControl } from "./surface-control.ts";

function bridge(reply?: unknown, mode = "native-view") {
  let deliver = (_event: unknown) => {};
  const control = createPptxSurfaceControl({
    startArguments: [PPTX_SURFACE_MODE_SWITCH + mode],
    invoke: async () => reply,
    on(_channel, listener) {
      deliver = listener;
      return () => {};
    },
  });
  return { control, deliver };
}

const surface = { surfaceId: "s", surfaceEpoch: 1 };
const shown = {
  ...surface,
  title: "",
  dirty: false,
  lifecycle: "ready-hidden",
  visibility: "hidden",
  pendingClose: null,
};
const unknown = {
  decision: "save",
  stage: "persist",
  outcome: "unknown",
  code: "X",
  retryable: false,
  canReturnToEditor: false,
};

test.each<[SurfaceControlRequest, unknown, boolean]>([
  [{ kind: "activate", surface }, shown, true],
  [{ kind: "activate", surface }, { ...shown, reclaimed: false }, false],
  [{ kind: "activate", surface }, { ...shown, lifecycle: "close-pending" }, false],
  [{ kind: "begin-close", surface, reason: "replacement" }, { kind: "task-protected" }, true],
  [{ kind: "begin-close", surface, reason: "tab-close" }, { kind: "task-protected" }, false],
  [{ kind: "inspect-close", surface }, { kind: "close-failed", failure: unknown }, true],
  [{ kind: "inspect-close", surface }, { kind: "close-failed", failure: { ...unknown, retryable: true } }, false],
  [{ kind: "hide-close-dialog", requestId: "r" }, undefined, false],
])("the answer to %j is %j", async (request, data, isValid) => {
  const reply = { protocolVersion: 1, ok: true, data };
  const answer = expect(bridge(reply).control.invoke(request));
  await (isValid ? answer.resolves.toEqual(reply) : answer.rejects.toThrow("Invalid PPT surface control response"));
});

test("a request that breaks the contract, or has no window to serve it, is not sent", async () => {
  const request = { kind: "activate", surface: { ...surface, surfaceEpoch: 0 } } as const;
  await expect(bridge().control.invoke(request)).rejects.toThrow("Invalid PPT surface control request");
  await expect(bridge(undefined, "other").control.invoke(request)).rejects.toThrow("unavailable in this window");
});

test("valid events reach every handler, whatever the others do", async () => {
  const { control, deliver } = bridge();
  const heard: number[] = [];
  control.onEvent(() => expect.unreachable());
  const stop = control.onEvent(({ sequence }) => heard.push(sequence));
  deliver({ kind: "snapshot-changed", protocolVersion: 1, sequence: 1 });
  deliver({ kind: "document-saved", protocolVersion: 1, sequence: 2 });
  await expect.poll(() => heard).toEqual([1]);
  stop();
  control.onEvent(({ sequence }) => heard.push(-sequence));
  deliver({ kind: "snapshot-changed", protocolVersion: 1, sequence: 3 });
  await expect.poll(() => heard).toEqual([1, -3]);
});
