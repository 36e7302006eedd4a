import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { MIB } from "../../shared/index.ts";
import { WORKBOOK_CHANNELS, type WorkbookBridge, type WorkbookEvent } from "../../shared/workbook/index.ts";
import { editOf, payloadOf } from "../../xlsx-runtime/testing/saves.ts";
import { connect } from "./connect.ts";

const SESSION = "00000001-0000-4000-8000-000000000000";
const OTHER = "00000002-0000-4000-8000-000000000000";

function page(answer: (channel: string, ...args: unknown[]) => unknown = () => undefined) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const sent: unknown[][] = [];
  const bridge = connect({
    async invoke(channel, ...args) {
      sent.push([channel, ...args]);
      return answer(channel, ...args);
    },
    send: (channel, ...args) => void sent.push([channel, ...args]),
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
    pathForFile: async () => "/a.png",
  });
  const deliver = (event: WorkbookEvent, payload: unknown) => {
    for (const listener of listeners.get(WORKBOOK_CHANNELS[event]) ?? []) listener(payload);
  };
  return { bridge, sent, deliver };
}

const save = { sessionId: SESSION, mode: "save", edits: [], formulaValues: [{}] };
const transfer = { sessionId: SESSION, transferId: OTHER };
const pdf = {
  fileName: "a.pdf",
  html: "<p>",
  landscape: false,
  pageSize: "A4",
  margins: { top: 3, right: 0, bottom: 0, left: 0 },
  scale: 0.1,
};

type Call = [name: Exclude<keyof WorkbookBridge, "clipboard">, args: unknown[], refusal: string];

test.each<Call>([
  ["closeWorkbook", ["x"], "Invalid workbook session."],
  ["readWorkbookRange", [{}], "Invalid workbook range request."],
  ["readWorkbookMedia", [{ sessionId: "x", visualId: "v" }], "Invalid workbook media request."],
  ["saveWorkbookEdits", [save], "Invalid workbook save request."],
  ["saveWorkbookEdits", [{ ...save, mode: "save-as" }], ""],
  ["saveWorkbookEdits", [{ ...save, restoreWriteBack: true }], ""],
  ["writeRecoveryCopy", [{ ...save, sparklineAdditions: [{}] }], ""],
  ["beginSaveEditsTransfer", [{ ...transfer, total: 10_000_000 }], ""],
  ["beginSaveEditsTransfer", [{ ...transfer, total: 2.5 }], "size. (2.5 exceeds the 10000000 limit)"],
  ["beginSaveEditsTransfer", [{ ...transfer, transferId: 1, total: 1 }], "Invalid save transfer id."],
  ["sendSaveEditsChunk", [{ ...transfer, seq: -1, edits: [{}] }], "Invalid save transfer chunk index."],
  ["sendSaveEditsChunk", [{ ...transfer, seq: 0, edits: [] }], "Invalid save transfer chunk edits."],
  ["autoRenameWorkbook", [SESSION, "n".repeat(101)], "Invalid workbook name."],
  ["exportPdf", [pdf], ""],
  ["exportPdf", [{ ...pdf, pageSize: "a4" }], "Invalid PDF export request."],
  ["openExternalLink", ["mailto:ann@a.example"], ""],
  ["openExternalLink", ["HTTPS://a.b"], "Only http(s) and mail links can be opened."],
  ["fetchImage", ["HTTPS://a.b"], ""],
  ["fetchImage", [`https://${"a".repeat(2048)}`], "Invalid image URL."],
  ["addAttachmentPaths", [[]], "Invalid attachment paths."],
  ["addPastedImage", [new ArrayBuffer(64 * MIB), "png"], ""],
  ["addPastedImage", [new ArrayBuffer(64 * MIB + 1), "png"], "Invalid pasted image data."],
  ["addPastedImage", [new Uint8Array(3), "png"], "Invalid pasted image data."],
  ["addPastedImage", [new ArrayBuffer(3), "extension"], "Invalid pasted image extension."],
  ["notifyAgentReady", [{ workbookSessionId: "w", rendererEpoch: 1 }], "Invalid Xlsx agent handshake"],
  ["webSearch", ["query"], "XLSX_AI_UNSUPPORTED: webSearch"],
])("%s: %# is refused with %j", async (name, args, refusal) => {
  const { bridge, sent } = page();
  const call: Promise<unknown> = Reflect.apply(Reflect.get(bridge, name), bridge, args);
  if (refusal) await expect(call).rejects.toThrow(refusal);
  else await call;
  expect(sent).toEqual(refusal ? [] : [[`workbook:${name}`, ...args]]);
});

test("a page can only attach files that the person has chosen", async () => {
  const { bridge, sent } = page();
  const attach = () => bridge.addAttachmentPaths(["/a.png"]);
  await expect(attach()).rejects.toThrow("Invalid attachment paths.");
  await bridge.pathForFile(new File([], "a.png"));
  await attach();
  expect(sent).toEqual([["workbook:addAttachmentPaths", ["/a.png"]]]);
});

test("saves wait for each other, also for one that fails", async () => {
  const answers: (() => void)[] = [];
  const { bridge, sent } = page(() => new Promise<void>((resolve) => answers.push(resolve)));
  const ends: string[] = [];
  const watch = (name: string, work: Promise<unknown>) =>
    work.then(
      () => ends.push(name),
      () => ends.push(`${name} refused`),
    );
  const all = [
    watch("first", bridge.abortSaveEditsTransfer(transfer)),
    watch("second", bridge.beginSaveEditsTransfer({ ...transfer, total: 0 })),
    watch("third", bridge.abortSaveEditsTransfer(transfer)),
  ];
  await expect.poll(() => sent).toHaveLength(1);
  expect(ends).toEqual([]);
  answers[0]?.();
  await expect.poll(() => sent).toHaveLength(2);
  expect(ends).toEqual(["first", "second refused"]);
  answers[1]?.();
  await Promise.all(all);
});

test("unsaved work is copied while a save waits for an answer, and the next save waits for the copy", async () => {
  const answers: (() => void)[] = [];
  const { bridge, sent } = page(() => new Promise<void>((resolve) => answers.push(resolve)));
  const request = { sessionId: SESSION, mode: "save", ...payloadOf({ edits: [editOf("A1", 8)] }) } as const;
  const saved = bridge.saveWorkbookEdits(request);
  await expect.poll(() => sent).toHaveLength(1);
  const copied = bridge.writeRecoveryCopy(request);
  const savedAgain = bridge.saveWorkbookEdits(request);
  await expect.poll(() => sent).toHaveLength(2);
  answers[0]?.();
  await saved;
  // Everything that doesn't wait has been sent by then.
  await setImmediate();
  expect(sent.map(([channel]) => channel)).toEqual(["workbook:saveWorkbookEdits", "workbook:writeRecoveryCopy"]);
  answers[1]?.();
  await copied;
  await expect.poll(() => sent).toHaveLength(3);
  answers[2]?.();
  await savedAgain;
});

const handshake = (rendererEpoch: number) => ({
  workbookSessionId: "w",
  rendererEpoch,
  revision: 0,
  capability: "c",
});

test("if handshakes arrive before the page is ready, it gets the latest one, and can only have one handler", () => {
  const { bridge, deliver } = page();
  const heard: string[] = [];
  deliver("agentHandshake", handshake(1));
  deliver("agentHandshake", { ...handshake(2), more: 1 });
  deliver("agentHandshake", { ...handshake(3), capability: "" });
  const stopFirst = bridge.onAgentHandshake((given) => heard.push(`first ${JSON.stringify(given)}`));
  expect(heard).toEqual([`first ${JSON.stringify(handshake(2))}`]);
  bridge.onAgentHandshake(({ rendererEpoch }) => heard.push(`second ${rendererEpoch}`));
  stopFirst();
  deliver("agentHandshake", handshake(4));
  expect(heard.slice(1)).toEqual(["second 4"]);
});

test("a fact-check keeps its id until it has succeeded", async () => {
  const answers: unknown[] = [{ ok: false, error: "忙" }, "?", { ok: true }, { ok: false }, { ok: false }];
  const { bridge, sent, deliver } = page(() => answers.shift());
  expect(await bridge.requestFactCheck()).toEqual({ ok: false, error: "请等待工作簿加载完成" });
  deliver("agentHandshake", handshake(1));
  expect(await bridge.requestFactCheck()).toEqual({ ok: false, error: "忙" });
  expect(await bridge.requestFactCheck()).toEqual({ ok: false, error: "无法确认消息发送结果，请重试" });
  expect(await bridge.requestFactCheck()).toEqual({ ok: true });
  await bridge.requestFactCheck();
  deliver("agentInvalidated", "XLSX_WORKBOOK_SWITCHED");
  expect(await bridge.requestFactCheck()).toMatchObject({ ok: false });
  deliver("agentHandshake", handshake(2));
  await bridge.requestFactCheck();
  const ids = sent.map(([, request]) => Reflect.get(Object(request), "requestId"));
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 0, 3, 4]);
});

test("events that break the contract don't reach the page", () => {
  const { bridge, deliver } = page();
  const heard: unknown[] = [];
  const hear = (payload: unknown) => void heard.push(payload);
  bridge.onWorkbookResynced(hear);
  bridge.onAgentResyncFailed(hear);
  bridge.onAgentInvalidated(hear);
  const stop = bridge.onRecoveryPrompt(hear);
  const texts = { title: "", body: "", restoreLabel: "", discardLabel: "", fileName: "" };
  const prompt = { promptId: SESSION, ...texts, savedAtMs: 1, more: true };
  deliver("workbookResynced", { sessionId: "s", sheets: [] });
  deliver("agentResyncFailed", { code: "" });
  deliver("recoveryPrompt", { ...prompt, savedAtMs: Number.POSITIVE_INFINITY });
  deliver("recoveryPrompt", { ...prompt, kind: "other" });
  expect(heard).toEqual([]);
  deliver("agentResyncFailed", { code: "C", more: 1 });
  deliver("agentInvalidated", 1);
  deliver("recoveryPrompt", prompt);
  stop();
  deliver("recoveryPrompt", prompt);
  expect(heard).toEqual([{ code: "C" }, "Xlsx agent invalidated", prompt]);
});

test("notices", () => {
  const { bridge, sent } = page();
  for (const count of [-1, Number.NaN, 3.7]) bridge.notifyPendingEdits(count);
  Reflect.apply(bridge.reportCloseSaveResult, bridge, ["true"]);
  bridge.replyRecoveryPrompt(null, SESSION);
  expect(() => bridge.replyRecoveryPrompt(true, "x")).toThrow();
  expect(sent).toEqual([
    ["workbook:notifyPendingEdits", 3],
    ["workbook:reportCloseSaveResult", false],
    ["workbook:replyRecoveryPrompt", { promptId: SESSION, restore: null }],
  ]);
});
