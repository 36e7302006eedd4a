import { expect, onTestFinished, test, vi } from "vitest";
import type { DesktopEvent } from "../../shared/desktop/index.ts";
import { AgentOpenRequests } from "./agent-opens.ts";
import { EditorRequests } from "./editor-requests.ts";

const surface = { surfaceId: "s", surfaceEpoch: 1 };
const FACT_CHECK = { type: "pptx-factcheck", requestId: "r", documentId: "d", surface } as const;

test("a repeated request is only sent once, and its id can't be used for another", async () => {
  const sent: DesktopEvent[] = [];
  const requests = new EditorRequests((event) => sent.push(event));
  const answers = [requests.request(FACT_CHECK), requests.request({ ...FACT_CHECK })];
  expect(await requests.request({ ...FACT_CHECK, documentId: "e" })).toEqual({ ok: false, error: "文稿绑定已变化" });
  expect([requests.complete("r", true, null), requests.complete("r", false, "late")]).toEqual([true, false]);
  expect(await Promise.all(answers)).toEqual([{ ok: true }, { ok: true }]);
  expect(sent).toEqual([FACT_CHECK]);
});

test("opens of one file for one thread share an answer", async () => {
  const ids: string[] = [];
  const opens = new AgentOpenRequests(({ requestId }) => ids.push(requestId));
  const answers = Promise.allSettled([
    opens.open("/a.pptx", "t1"),
    opens.open("/a.pptx", "t1"),
    opens.open("/a.pptx", "t2"),
  ]);
  for (const [index, id] of ids.entries()) opens.complete(id, surface, index === 0 ? null : "no room");
  expect(await answers).toMatchObject([{ value: surface }, { value: surface }, { reason: { message: "no room" } }]);
});

test.each([
  [() => {}, "发送超时，请重试", "The conversation panel did not finish opening the file"],
  [() => expect.unreachable("gone"), "Lumaro 会话界面暂不可用", "gone"],
])("requests to a page that is closed or doesn't answer fail", async (send, forEditor, forAgent) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const answers = Promise.allSettled([
    new EditorRequests(send).request(FACT_CHECK),
    new AgentOpenRequests(send).open("/a.pptx"),
  ]);
  vi.advanceTimersByTime(30_000);
  expect(await answers).toMatchObject([
    { value: { ok: false, error: forEditor } },
    { reason: { message: expect.stringContaining(forAgent) } },
  ]);
});
