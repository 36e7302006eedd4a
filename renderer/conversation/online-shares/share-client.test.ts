import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useIdentity } from "../backend-access/index.ts";
import { toShareError } from "./errors.ts";
import { createShare, finishShareCreation, requestShareMiniProgramCode } from "./share-client.ts";

const ID = "Q3Review".padEnd(25, "0");
const CREATED = { share_id: ID, share_url: "https://share.example.com/s/q3", content: "页" };
const REQUEST = { threadId: "t1", messageIds: ["m1", "m2"], displayName: "季度汇报" };

interface Answer {
  readonly status?: number;
  readonly json?: unknown;
}

const network = vi.fn<(path: string, init: RequestInit) => Promise<Response>>();
const answer = ({ status = 200, json = null }: Answer) =>
  network.mockResolvedValueOnce(Response.json(json, { status }));
const signal = () => new AbortController().signal;
const share = () => createShare(REQUEST, signal());

beforeEach(() => {
  network.mockReset();
  vi.stubGlobal("fetch", network);
  vi.useFakeTimers();
  useIdentity.setState({ userId: "ann" });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a share that is online immediately needs no further requests", async () => {
  answer({ status: 201, json: { ...CREATED, status: "online" } });
  expect(await share()).toEqual({ success: true, shareId: ID, shareUrl: CREATED.share_url, content: "页" });
  const [path, { method, body }] = network.mock.lastCall ?? ["", {}];
  expect([path, method, JSON.parse(String(body))]).toEqual([
    "/api/shares",
    "POST",
    { thread_id: "t1", message_ids: ["m1", "m2"], artifact_paths: [], title: "季度汇报" },
  ]);
});

test("the state of a share is requested immediately if it is missing, and after each pause during a review", async () => {
  answer({ status: 201, json: CREATED });
  answer({ json: { status: "pending_upload" } });
  answer({ json: { status: "online" } });
  const shared = share();
  await vi.advanceTimersByTimeAsync(1000);
  expect(network).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await shared).toMatchObject({ shareId: ID });
});

test.each<[string, readonly Answer[], object]>([
  ["a service that fails", [{ status: 503, json: { error: "X" } }], { message: "分享服务暂时不可用，请稍后再试" }],
  ["an answer that is no share", [{ status: 201, json: { share_id: "short" } }], { name: "Error" }],
  [
    "a refusal in review",
    [{ status: 201, json: CREATED }, { json: { status: "deleted" } }],
    { message: "分享未通过审核或已下线" },
  ],
  [
    "a state that nobody knows",
    [{ status: 201, json: { ...CREATED, status: "frozen" } }],
    { message: "分享服务返回了未知状态" },
  ],
  ["a deleted share", [{ status: 201, json: CREATED }, { status: 404 }], { message: "分享状态查询失败（HTTP 404）" }],
  [
    "too many questions",
    [{ status: 201, json: CREATED }, { status: 429 }],
    { message: "分享状态查询失败，请稍后再试", created: CREATED, accountKey: "ann" },
  ],
])("waiting for a share ends with an error after %s", async (_, answers, failure) => {
  for (const one of answers) answer(one);
  await expect(share()).rejects.toMatchObject(failure);
});

test("a share isn't reported to another account, or after it was aborted", async () => {
  answer({ status: 201, json: CREATED });
  network.mockImplementationOnce(async () => {
    useIdentity.setState({ userId: "bob" });
    throw new Error("offline");
  });
  await expect(share()).rejects.toThrow("账户已切换，请重新加载");
  await expect(finishShareCreation(CREATED, "ann", signal())).rejects.toThrow("账户已切换，请重新加载");
  await expect(createShare(REQUEST, AbortSignal.abort("left"))).rejects.toBe("left");
});

test.each([
  [409, undefined, "分享状态冲突，请先检查我的分享记录"],
  [418, {}, "分享请求失败（HTTP 418）"],
  [400, { error: "NO_CONTENT_SELECTED" }, "请至少选择一段对话或一个产物"],
  [400, { error: "toString" }, "toString"],
  [422, { error: "SHARE_CLOUD_ERROR", cloud_status: 502 }, "SHARE_CLOUD_ERROR（云端 HTTP 502）"],
  [403, { error: "Drosset.08052225", message: "内容包含敏感信息" }, "内容包含敏感信息"],
  [403, { error: "Drosset.08052225", message: " " }, "Drosset.08052225"],
])("%i with %j is told as %s", (status, body, text) => expect(toShareError(status, body).message).toBe(text));

test("a mini-program code is only accepted if it is a PNG for the requested share", async () => {
  await expect(requestShareMiniProgramCode("a-b")).rejects.toThrow("分享 ID 无效");
  expect(network).not.toHaveBeenCalled();
  const qrcode = "data:image/png;base64,iVBORw0KGgo=";
  answer({ json: { share_id: ID, qrcode } });
  expect(await requestShareMiniProgramCode(ID)).toBe(qrcode);
  for (const json of [
    { share_id: ID.replace("Q", "q"), qrcode },
    { share_id: ID, qrcode: qrcode.replace("png", "jpeg") },
  ]) {
    answer({ json });
    await expect(requestShareMiniProgramCode(ID)).rejects.toThrow("微信小程序码生成失败，请稍后再试");
  }
});
