import { afterEach, expect, test, vi } from "vitest";
import type { SurfaceControlRequest } from "../../../shared/surfaces/index.ts";
import { resolvePptSurfaceClose } from "./close-protocol.ts";

afterEach(() => void vi.unstubAllGlobals());

const surface = { surfaceId: "s", surfaceEpoch: 1 };
const DIRTY = { kind: "decision-required" } as const;

test("if the result of a close is unknown, this is shown, and then the window can be used again", async () => {
  const failure = { decision: "save", stage: "persist", outcome: "unknown", code: "PERSISTENCE_COMMIT_UNCERTAIN" };
  const unknown = { kind: "close-failed", failure: { ...failure, retryable: false, canReturnToEditor: false } };
  const pending = { ...surface, lifecycle: "close-pending", pendingClose: DIRTY };
  const answers: Record<string, unknown> = {
    "begin-close": DIRTY,
    snapshot: { surfaces: [pending] },
    "resolve-close": unknown,
    "inspect-close": unknown,
  };
  const asked: string[] = [];
  const invoke = async (request: SurfaceControlRequest) => {
    asked.push(request.kind);
    const isFirst = request.kind === "show-close-dialog" && request.dialog.state.kind === DIRTY.kind;
    return { ok: true, data: answers[request.kind] ?? (isFirst ? "save" : "inspect") };
  };
  vi.stubGlobal("pptxSurface", { mode: "native-view", invoke });
  vi.stubGlobal("document", { documentElement: { className: "", dataset: {} } });

  expect(await resolvePptSurfaceClose(surface, "tab-close")).toBe("retained");
  expect(asked.filter((kind) => kind !== "snapshot")).toEqual([
    "begin-close",
    "show-close-dialog",
    "resolve-close",
    "show-close-dialog",
    "inspect-close",
    "hide-close-dialog",
  ]);
});
