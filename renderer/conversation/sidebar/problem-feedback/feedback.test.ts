import { afterEach, expect, test, vi } from "vitest";
import { saveFeedbackDraft, submitProblemFeedback, useFeedbackDraft } from "./feedback.ts";

afterEach(() => void vi.unstubAllGlobals());

function answer(status: number, body?: object) {
  const network = vi.fn(async (_path: string, _options: RequestInit) => {
    if (status === 0) throw new TypeError("offline");
    return body ? Response.json(body, { status }) : new Response("?", { status });
  });
  vi.stubGlobal("fetch", network);
  return network;
}

test("a report is sent with its pictures in order, and deleted after it was accepted", async () => {
  const screenshots = ["b.png", "a.png"].map((name) => ({ file: new File([name], name) }));
  useFeedbackDraft.setState({
    feedbackType: "performance",
    description: " 打开很慢 ",
    contactInfo: "a@b.cn",
    attachAppLogs: true,
    screenshots,
  });
  const network = answer(202, { feedbackId: "F7" });
  await saveFeedbackDraft(useFeedbackDraft.getState());
  expect(await submitProblemFeedback(useFeedbackDraft.getState())).toEqual({ isSent: true, feedbackId: "F7" });
  expect(network.mock.calls.map(([path, { method }]) => [method, path])).toEqual([
    ["PUT", "/api/problem-feedback/draft"],
    ["POST", "/api/problem-feedback"],
  ]);
  const form = network.mock.calls[1]?.[1].body as FormData;
  expect(JSON.parse(String(form.get("metadata")))).toEqual({
    schemaVersion: 1,
    type: "performance",
    description: "打开很慢",
    contact: "a@b.cn",
    includeAppLogs: true,
  });
  expect(form.getAll("screenshots")).toMatchObject([{ name: "b.png" }, { name: "a.png" }]);
  expect(useFeedbackDraft.getState().description).toBe("");
});

test.each([
  [503, undefined, "服务暂不可用", "后端服务暂不可用，可能正在启动中，请稍后重试"],
  [0, undefined, "服务暂不可用", "后端服务未就绪，可能正在启动中，请稍后重试"],
  [400, { error: "?" }, "提交失败", "提交失败，请稍后重试"],
  [400, { error: "INVALID_REQUEST" }, "提交失败", "请求内容无效，请检查后重试。"],
  [200, { feedbackId: "F8" }, "提交失败", "提交失败，请稍后重试"],
])("a report with the answer %i %j is kept, and shows “%s”", async (status, body, title, text) => {
  useFeedbackDraft.setState({ description: "打不开" });
  answer(status, body);
  expect(await submitProblemFeedback(useFeedbackDraft.getState())).toEqual({ isSent: false, title, text });
  expect(useFeedbackDraft.getState().description).toBe("打不开");
});
