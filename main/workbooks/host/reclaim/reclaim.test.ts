import { expect, onTestFinished, test, vi } from "vitest";
import { onWorkbookSessionOpened } from "../sidecar/switching.ts";
import { beginClose, flushHostedEditor } from "../surface/closing.ts";
import { ResidentPage } from "../testing/resident-page.ts";
import { addTestWorkbook, createTestHost } from "../testing/test-host.ts";
import { getHostedActivity, observeResident, settleHostedEditor, touch } from "./activity.ts";
import { setHostedReclaiming } from "./attempt.ts";
import { continueClose, resolveClose } from "./finishing.ts";

function rig(change: Partial<ResidentPage> = {}) {
  const page = Object.assign(new ResidentPage(), change);
  const host = createTestHost({}, page.sheets);
  const { hosted } = addTestWorkbook(host);
  const { identity } = hosted;
  const permit = { isGiven: true };
  return {
    page,
    host,
    hosted,
    identity,
    permit,
    reclaim: () => setHostedReclaiming(host, identity, true, () => permit.isGiven),
    giveBack: () => setHostedReclaiming(host, identity, false),
    flush: () => flushHostedEditor(host, identity),
    close: () => beginClose(host, identity),
  };
}

/** Runs an attempt until the decision about a changed workbook. */
async function prepared(change: Partial<ResidentPage> = {}) {
  const all = rig({ dirty: true, ...change });
  all.reclaim();
  await all.flush();
  const decision = await all.close();
  return { ...all, handle: "handle" in decision ? decision.handle : "" };
}

test("an unchanged workbook is closed without a save, and a changed one after a save", async () => {
  const clean = rig();
  clean.reclaim();
  expect([await clean.flush(), await clean.close()]).toMatchObject([{ kind: "flushed" }, { kind: "closed" }]);
  expect(clean.page.phases).toEqual(["begin", "prepare", "verify"]);

  const { host, hosted, page, handle, close } = await prepared();
  expect(await close()).toEqual({ kind: "decision-required", handle, dirty: true });
  await expect(resolveClose(host, handle, "discard")).rejects.toThrow("RESIDENT_SAVE_REJECTED");
  expect(hosted.accessClosed).toBe(false);
  expect(await resolveClose(host, handle, "save")).toMatchObject({ kind: "closed" });
  expect([hosted.accessClosed, page.phases]).toEqual([true, ["begin", "prepare", "save", "verify"]]);
});

type Rig = Awaited<ReturnType<typeof prepared>>;

test.each<[string, (rig: Rig) => unknown, string]>([
  ["its user has used it again", ({ host, hosted }) => touch(host, hosted), "cancelled"],
  ["its surface is needed", ({ permit }) => Object.assign(permit, { isGiven: false }), "cancelled"],
  [
    "an agent asks",
    ({ hosted }) => Object.assign(hosted, { pendingFileSessionId: "s" }),
    "RESIDENT_COMMIT_UNCONFIRMED",
  ],
  [
    "it is edited after the save",
    ({ page }) => Object.assign(page, { mutationRevision: 5 }),
    "RESIDENT_RECEIPT_MISMATCH",
  ],
  ["the page shows another file", ({ page }) => Object.assign(page, { sessionId: "t" }), "RESIDENT_COMMIT_UNCONFIRMED"],
])("a workbook stays open and usable when %s", async (_, happen, outcome) => {
  const all = await prepared();
  const { host, hosted, handle, giveBack } = all;
  happen(all);
  const result = await resolveClose(host, handle, "save").catch((error: Error) => ({ kind: error.message }));
  expect([result.kind, hosted.accessClosed]).toEqual([outcome, false]);
  await giveBack();
  await giveBack();
  expect(hosted.reclaiming).toBeUndefined();
});

test("a close requests a save only once, even if its outcome is checked again", async () => {
  const { host, page, handle } = await prepared();
  const { sheets } = host;
  const ask = sheets.requestSheetsResidentPhase;
  const slow = { isVerified: false };
  sheets.requestSheetsResidentPhase = async (target, request) => {
    const reply = await ask(target, request);
    return request.phase === "verify" && !slow.isVerified ? { ...reply, state: "blocked" } : reply;
  };
  await expect(resolveClose(host, handle, "save")).rejects.toThrow("RESIDENT_VERIFY_UNKNOWN");
  slow.isVerified = true;
  expect(await continueClose(host, handle, "wait")).toMatchObject({ kind: "closed" });
  expect(page.phases.filter((phase) => phase === "save")).toHaveLength(1);
});

test.each([{ busy: true }, { hasTarget: false }, { hasLostFile: true }, { state: "blocked" as const }])(
  "a workbook with %j isn't closed",
  async (change) => {
    const { reclaim, flush, close } = rig(change);
    reclaim();
    expect(await flush()).toEqual({ kind: "blocked", reason: "renderer-busy" });
    if (change.state) await expect(close()).rejects.toThrow("RESIDENT_PREPARE_UNCONFIRMED");
  },
);

test("a workbook only counts as unused after its page has reported its state, and late reports are ignored", async () => {
  const { host, hosted, identity, page } = rig({ dirty: true });
  const activity = () => getHostedActivity(host, identity);
  expect(activity()).toMatchObject({ busy: true, canAutoClose: false });
  await observeResident(host, hosted);
  expect([activity(), hosted.display.dirty]).toMatchObject([{ busy: false, canAutoClose: true }, true]);
  page.dirty = false;
  const late = observeResident(host, hosted);
  touch(host, hosted);
  await late;
  expect([activity().busy, hosted.display.dirty]).toEqual([true, true]);
});

test("a restored workbook counts as changed before its page has loaded it, but the next one doesn't", async () => {
  const { host, hosted } = rig();
  const changes = { areKnown: true };
  host.sheets.hasReportedSheetsChanges = () => changes.areKnown;
  host.sheets.getSheetsResidentSource = () => {
    throw new Error("The view shows no workbook yet");
  };
  await observeResident(host, hosted);
  expect(hosted.display.dirty).toBe(true);
  changes.areKnown = false;
  onWorkbookSessionOpened(host, hosted.page, "next");
  expect(hosted.display.dirty).toBe(false);
});

test("waiting for a workbook that was just used ends when it can be closed", async () => {
  const { host, hosted, identity, page } = rig({ state: "blocked" });
  touch(host, hosted);
  const settled = settleHostedEditor(host, identity);
  page.state = undefined;
  await settled;
  expect(getHostedActivity(host, identity)).toMatchObject({ busy: false, canAutoClose: true });
});

test("a page that doesn't answer is waited for at most 15 seconds", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { sheets } = new ResidentPage();
  const { host, identity } = rig({ sheets: { ...sheets, requestSheetsResidentPhase: () => new Promise(() => {}) } });
  const settled = vi.fn();
  void settleHostedEditor(host, identity).then(settled);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(settled).toHaveBeenCalled();
});

test("a busy page is asked again until it reports its state", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { page, host, hosted } = rig({ dirty: true, state: "blocked" });
  await observeResident(host, hosted);
  expect(hosted.display.dirty).toBe(false);
  page.state = undefined;
  await vi.advanceTimersByTimeAsync(2000);
  expect(hosted.display.dirty).toBe(true);
  page.phases.length = 0;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(page.phases).toEqual([]);
});
