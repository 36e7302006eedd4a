import { expect, test } from "vitest";
import { isRecord } from "../../../../shared/index.ts";
import type { XlsxToolProfile } from "../../../../shared/workbook/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import { addTestWorkbook, createTestHost, type TestWorkbook } from "../testing/test-host.ts";
import { callWorkbook } from "./calls.ts";
import { issueCapability, releaseCapability } from "./capabilities.ts";
import { invalidateAgentRuntime } from "./fence.ts";
import { receiveAgentReady } from "./readiness.ts";
import { dispatchAgentRequest, receiveAgentReply } from "./requests.ts";
import { activateThreadBinding, bindAgentThread, bindAgentThreadToHost, getHostedOwnerThread } from "./threads.ts";

const NO_FILE = { getSheetsWorkbookRecoveryFingerprint: () => Promise.reject(new Error("NO_SESSION")) };

function withThread(toolProfile: XlsxToolProfile = "edit", sheets = NO_FILE) {
  const host = createTestHost({}, sheets);
  const workbook = addTestWorkbook(host);
  bindAgentThread(host, "t", workbook.hosted.identity);
  const capability = issueCapability(host, { threadId: "t", toolProfile });
  const { workbookSessionId, rendererEpoch, revision } = workbook.hosted;
  const request = { requestId: "r1", workbookSessionId, rendererEpoch, revision, tool: "read_range", input: {} };
  const ask = (more: object = {}) => dispatchAgentRequest(host, capability, { ...request, ...more });
  const reply = (more: object = {}, from = workbook.hosted.page.id) =>
    receiveAgentReply(host, from, {
      requestId: "r1",
      workbookSessionId,
      rendererEpoch,
      startRevision: 0,
      endRevision: 0,
      ok: true,
      ...more,
    });
  return { host, ...workbook, capability, ask, reply };
}

test("a workbook belongs to one thread, and a thread's agents use its latest workbook", () => {
  const host = createTestHost();
  const [one, other] = [addTestWorkbook(host).hosted, addTestWorkbook(host, { host: "xlsx-window" }).hosted];
  const current = () => host.agents.threadBindings.get("t");
  bindAgentThread(host, "t", one.identity);
  expect(() => bindAgentThread(host, "u", one.identity)).toThrow("already has a thread binding");
  bindAgentThreadToHost(host, "t", "xlsx-window");
  expect(current()).toBe(other.identity.handle);
  activateThreadBinding(host, one.identity);
  expect([current(), getHostedOwnerThread(host, other.identity)]).toEqual([one.identity.handle, "t"]);
  expect(() => bindAgentThreadToHost(host, "t", "elsewhere")).toThrow("ambiguous");
  expect(() => bindAgentThread(host, "t", { ...one.identity, generation: 2 })).toThrow("Unknown hosted xlsx editor");
});

test("a surface that refuses the thread leaves the workbook without an owner", () => {
  const host = createTestHost({ onThreadBound: () => expect.unreachable("no surface") });
  const { hosted } = addTestWorkbook(host);
  expect(() => bindAgentThread(host, "t", hosted.identity)).toThrow("no surface");
  expect([hosted.ownerThreadId, host.agents.threadBindings.size]).toEqual([undefined, 0]);
});

test.each<[XlsxToolProfile, string[]]>([
  ["read_only", []],
  ["edit", ["propose_operations"]],
  ["navigation", ["propose_operations", "select_range"]],
])("%s allows %j", async (profile, allowed) => {
  for (const tool of ["propose_operations", "select_range"]) {
    const { ask, reply } = withThread(profile);
    const answer = Promise.resolve().then(() => ask({ tool }));
    if (allowed.includes(tool)) {
      await Promise.resolve();
      await reply();
      await expect(answer).resolves.toMatchObject({ ok: true });
    } else await expect(answer).rejects.toThrow("XLSX_TOOL_NOT_ALLOWED");
  }
});

test("a write is sent with the page's own credential, and increases the revision", async () => {
  const { hosted, sent, ask, reply } = withThread();
  const answer = ask({ tool: "propose_operations", input: { operations: [], summary: "s" } });
  const [, envelope] = sent.at(-1) ?? [];
  expect(envelope).toMatchObject({ input: { summary: "s", capability: hosted.agentCapability } });
  await reply({ endRevision: 4 });
  expect((await answer).endRevision).toBe(4);
  expect(hosted.revision).toBe(4);
});

type Case = [what: string, act: (test: ReturnType<typeof withThread>) => Promise<void> | void, refusal: string];

test.each<Case>([
  ["another page answers", ({ reply }) => reply({}, 999), "wrong renderer"],
  ["the reply is malformed", ({ reply }) => reply({ ok: "yes" }), "reply ok must be boolean"],
  [
    "the revision goes back",
    ({ hosted, reply }) => {
      hosted.revision = 5;
      return reply({ endRevision: 4 });
    },
    "reply is stale",
  ],
  [
    "the capability is given back",
    ({ host, capability, reply }) => {
      releaseCapability(host, capability);
      return reply();
    },
    "was revoked while request was in flight",
  ],
  ["the page is reloaded", ({ host, hosted }) => invalidateAgentRuntime(host, hosted, "page gone"), "page gone"],
])("a request fails when %s, and its id is free again", async (_, act, refusal) => {
  const test = withThread();
  const answer = test.ask();
  expect(() => test.ask()).toThrow("already in flight");
  const failure = expect(answer).rejects.toThrow(refusal);
  await act(test);
  await failure;
  expect(test.host.agents.pendingRequests.size).toBe(0);
});

test("a write that can't be stored for recovery fails, and the page has to start again", async () => {
  const broken = { getSheetsWorkbookRecoveryFingerprint: () => Promise.reject(new Error("disk full")) };
  const { host, hosted, ask, reply } = withThread("edit", broken);
  const operations = [{ op: "clear_filter", sheetId: "s" }];
  const answer = expect(ask({ tool: "propose_operations", input: { operations, summary: "" } })).rejects.toThrow(
    "disk",
  );
  await reply();
  await answer;
  expect([hosted.rendererEpoch, hosted.agentEpochInvalidated]).toEqual([2, true]);
  expect(host.agents.inFlightWrites.size).toBe(0);
});

test("a page gets requests after it has confirmed the present handshake", () => {
  const host = createTestHost();
  const { hosted } = addTestWorkbook(host, { rendererState: "loading", agentEpochInvalidated: true });
  const { workbookSessionId, rendererEpoch, revision, agentCapability: capability, page } = hosted;
  const echo = (more: object = {}, from = page.id) => {
    receiveAgentReady(host, from, { workbookSessionId, rendererEpoch, revision, capability, ...more });
    return hosted.rendererState;
  };
  expect([echo({ capability: "old" }), echo({ rendererEpoch: 0 }), echo({}, 999)]).toEqual(Array(3).fill("loading"));
  hosted.pendingFileSessionId = "f";
  expect(echo()).toBe("loading");
  hosted.pendingFileSessionId = undefined;
  expect([echo(), hosted.agentEpochInvalidated]).toEqual(["ready", false]);
});

/** Answers each request like a page that always has this revision. */
function answerAll(host: WorkbookHost, { hosted, sent }: TestWorkbook, endRevision: number): Promise<void>[] {
  return sent.splice(0).flatMap(([name, request]) => {
    if (name !== "agentRequest" || !isRecord(request)) return [];
    const { requestId, workbookSessionId, rendererEpoch } = request;
    const reply = { requestId, workbookSessionId, rendererEpoch, startRevision: endRevision, endRevision, ok: true };
    return [receiveAgentReply(host, hosted.page.id, reply)];
  });
}

test("a call waits for a page that loads, and names the revision that the agent has seen", async () => {
  const host = createTestHost({}, NO_FILE);
  const workbook = addTestWorkbook(host, { rendererState: "loading", revision: 2 });
  const { hosted, sent } = workbook;
  bindAgentThread(host, "t", hosted.identity);
  const agent = { threadId: "t", toolProfile: "edit" } as const;
  const call = callWorkbook(host, agent, "read_range", {});
  setTimeout(() => {
    hosted.rendererState = "ready";
  }, 100);
  await expect.poll(() => sent.at(-1)?.[1]).toMatchObject({ tool: "read_range", revision: 2 });
  answerAll(host, workbook, 7);
  const { workbookSessionId, rendererEpoch } = await call;
  const next = callWorkbook(host, agent, "read_range", {}, { workbookSessionId, rendererEpoch, revision: 6 });
  await expect.poll(() => sent.at(-1)?.[1]).toMatchObject({ revision: 6 });
  answerAll(host, workbook, 7);
  await next;
  await expect(callWorkbook(host, { ...agent, threadId: "u" }, "read_range", {})).rejects.toThrow("no active workbook");

  const pinned = { ...agent, workbook: hosted.identity };
  bindAgentThread(host, "t", addTestWorkbook(host).hosted.identity);
  const last = callWorkbook(host, pinned, "read_range", {});
  await expect.poll(() => sent).toHaveLength(1);
  answerAll(host, workbook, 7);
  await last;
  hosted.identity = { ...hosted.identity, generation: 2 };
  await expect(callWorkbook(host, pinned, "read_range", {})).rejects.toThrow("surface is stale");
});
