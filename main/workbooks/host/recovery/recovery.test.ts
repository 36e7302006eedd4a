import { mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import type { ResyncedWorkbook } from "../../../../shared/workbook/index.ts";
import type { SidecarSupervisor } from "../../../../xlsx-runtime/host/index.ts";
import type { HostedEditorEvent } from "../../../editor-surface/index.ts";
import { handleSidecarInvalidation } from "../sidecar/resync.ts";
import { addTestWorkbook, createTestHost, partly } from "../testing/test-host.ts";
import { readSaveRecoveryBundle } from "./bundles.ts";
import { captureAgentWrite, captureSavedTarget, markRecoveryUnavailable } from "./capture.ts";
import { containCrash, prepareCrashRecovery } from "./crash.ts";

const digest = (letter: string) => letter.repeat(64);

function rig() {
  const file = { snapshotSha: digest("a"), liveSha: digest("a"), sidecarSessionId: "s1" };
  const copy = { savedAtMs: 0 };
  const host = createTestHost(
    {},
    {
      getSheetsWorkbookRecoveryFingerprint: async () => ({ ...file }),
      hasSheetsCopySince: async (_, since) => copy.savedAtMs > since,
      resyncSheetsWorkbook: async () => partly<ResyncedWorkbook>({ sessionId: file.sidecarSessionId }),
    },
  );
  host.supervisor = partly<SidecarSupervisor>({ registerWorkbookSession() {} });
  const { hosted, sent } = addTestWorkbook(host);
  const events: HostedEditorEvent[] = [];
  hosted.subscribers.add((delivery) => delivery.kind === "event" && events.push(delivery.envelope.event));
  const begin = (requestId: string) =>
    host.agents.inFlightWrites.set(requestId, { senderId: hosted.page.id, workbookSessionId: "w", crashed: false });
  async function write(requestId: string, tool = "propose_operations") {
    begin(requestId);
    const input = { operations: [{ type: "set_cells", sheet: requestId }], summary: requestId };
    const envelope = { requestId, workbookSessionId: "w", rendererEpoch: 1, revision: 0, tool, input };
    await captureAgentWrite(host, hosted, envelope).finally(() => host.agents.inFlightWrites.delete(requestId));
  }
  const kept = async () => {
    const handle = hosted.durableRecovery;
    if (handle === undefined) return [];
    return (await readSaveRecoveryBundle(host.recoveryRoot, handle)).writes.map(({ summary }) => summary);
  };
  return { host, hosted, sent, file, copy, events, begin, write, kept };
}

test("the newest record holds all writes since the file was written, and no other is left", async () => {
  const { host, write, kept, file } = rig();
  await Promise.all([write("one"), write("two"), write("look", "read_range")]);
  expect([await kept(), readdirSync(host.recoveryRoot)]).toEqual([["one", "two"], [expect.any(String)]]);
  Object.assign(file, { snapshotSha: digest("b"), liveSha: digest("b"), sidecarSessionId: "s2" });
  await write("three");
  expect([await kept(), readdirSync(host.recoveryRoot).length]).toEqual([["three"], 1]);
});

test("a write that couldn't be stored is part of the next record, and until then there is no record", async () => {
  const { host, hosted, write, kept, sent } = rig();
  await write("one");
  rmSync(host.recoveryRoot, { recursive: true });
  mkdirSync(dirname(host.recoveryRoot), { recursive: true });
  writeFileSync(host.recoveryRoot, "no folder");
  await expect(write("two")).rejects.toThrow();
  expect(await kept()).toEqual([]);
  markRecoveryUnavailable(hosted, "XLSX_RECOVERY_PERSIST_FAILED");
  expect([hosted.rendererState, sent.at(-1)?.[0]]).toEqual(["loading", "agentHandshake"]);
  rmSync(host.recoveryRoot);
  await write("three");
  expect(await kept()).toEqual(["one", "two", "three"]);
});

test("after a crash, a page gets its file and the missing writes once", async () => {
  const { host, hosted, write, events, file } = rig();
  await write("one");
  containCrash(host, hosted, "oom");
  expect(events).toMatchObject([{ kind: "renderer-crash-contained", reason: "oom", recovery: hosted.durableRecovery }]);
  await expect(prepareCrashRecovery(host, hosted)).rejects.toThrow("XLSX_RECOVERY_SIDECAR_STALE");
  file.sidecarSessionId = "s2";
  const recovery = await prepareCrashRecovery(host, hosted);
  expect(recovery?.workbook.recoveryJournal?.writes).toMatchObject([{ summary: "one" }]);

  const saved = { workbookSessionId: hosted.workbookSessionId, path: "/p/a.xlsx", sidecarSessionId: "s3" };
  await captureSavedTarget(host, { ...saved, snapshotSha: digest("b") });
  file.snapshotSha = digest("b");
  expect((await prepareCrashRecovery(host, hosted))?.workbook).not.toHaveProperty("recoveryJournal");
  file.snapshotSha = digest("c");
  await expect(prepareCrashRecovery(host, hosted)).rejects.toThrow("XLSX_RECOVERY_BASELINE_CHANGED");

  containCrash(host, hosted, "crashed");
  expect([events.at(-1)?.kind, hosted.recovery]).toEqual(["renderer-recovery-unavailable", undefined]);
});

test("a complete recovery copy has priority over the agents' writes", async () => {
  const { host, hosted, write, copy } = rig();
  await write("one");
  containCrash(host, hosted, "crashed");
  copy.savedAtMs = Date.now() + 1;
  expect(await prepareCrashRecovery(host, hosted)).toBeUndefined();
});

test.each([
  ["no agent has written", () => {}],
  ["a write is on its way", ({ begin }: ReturnType<typeof rig>) => void begin("r")],
])("nothing is offered when %s", (_, happen) => {
  const all = rig();
  happen(all);
  containCrash(all.host, all.hosted, "crashed");
  expect(all.events).toEqual([{ kind: "renderer-recovery-unavailable" }]);
});

test("a workbook that the sidecar has lost is opened again, once for several losses in a row", async () => {
  const { host, hosted, sent } = rig();
  const names = () => sent.map(([name]) => name).filter((name) => name !== "agentInvalidated");
  const lose = (newEpoch: number, id = hosted.workbookSessionId) =>
    handleSidecarInvalidation(host, { workbookSessionIds: [id], newEpoch });
  lose(0);
  lose(1, "another");
  expect(hosted.rendererState).toBe("ready");
  lose(1);
  lose(2);
  await expect.poll(names).toEqual(["workbookResynced", "agentHandshake"]);
  expect(sent.at(-1)?.[1]).toMatchObject({ rendererEpoch: 3 });

  sent.length = 0;
  host.sheets.resyncSheetsWorkbook = () => Promise.reject(new Error("EXTERNAL_MODIFICATION: changed"));
  lose(3);
  await expect.poll(names).toEqual(["agentResyncFailed"]);
  expect(sent.at(-1)?.[1]).toEqual({ code: "XLSX_RESYNC_EXTERNAL_MODIFICATION" });
});
