import { expect, test } from "vitest";
import { FileReplaceError } from "../../../../machine/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { resolveLifecycle } from "./gate.ts";

const FULL = Object.assign(new Error("no space left on device"), { code: "ENOSPC" });

test("if a save fails during a quit, the decks stay open, and the reason is shown", async () => {
  const told: unknown[] = [];
  const host = {
    quiesce: { status: "decision-required", handle: "quit", dirtyDocumentIds: ["deck"] },
    workspace: {
      resolveQuiesce: () => Promise.reject(new FileReplaceError("PERSISTENCE_FAILED", "Not written", { cause: FULL })),
      cancelQuiesce: async (handle: string) => told.push(`${handle} cancelled`),
    },
    editors: new Map(),
    shellWindows: new Map(),
    hosted: new Map(),
    ai: { service: { isQuiescing: false } },
    dialogs: { showMessageBox: async ({ detail }: { detail: string }) => told.push(detail) },
  };
  const decisions = [{ documentId: "deck", decision: "save" }] as const;
  const result = await resolveLifecycle(host as unknown as SlidesHost, "quit", decisions);
  expect([result.status, host.quiesce]).toEqual(["failed", undefined]);
  expect(told).toEqual(["quit cancelled", expect.stringContaining("磁盘空间不足")]);
});
