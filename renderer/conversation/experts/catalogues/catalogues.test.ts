import { afterEach, expect, test, vi } from "vitest";
import { loadCodeAgentModels, persistedTeamDrafts, refreshCodeAgentModels } from "./index.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function answer(body: unknown, status = 200) {
  const fetch = vi.fn(async () => Response.json(body, { status }));
  vi.stubGlobal("fetch", fetch);
  return fetch;
}

test("a model is listed once, at its first place with its last values", async () => {
  const result = [
    { model_name: "旧", model_parameters: { model_id: " a " } },
    { model_name: "b", model_parameters: { model_id: " " } },
    { model_parameters: { model_id: "unnamed" } },
    { model_name: "新", modelIcon: "/a.svg", model_parameters: { model_id: "a" } },
  ];
  answer({ status: "ok", result });
  expect(await loadCodeAgentModels()).toEqual([
    { modelId: "a", model_name: "新", modelIcon: "/a.svg" },
    { modelId: "b", model_name: "b" },
  ]);
  answer({ status: "ok", result: {} });
  await expect(loadCodeAgentModels()).rejects.toThrow("响应格式异常");
});

test("a failed list is requested again a few times, and a refresh resets their number", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const fetch = answer({}, 503);
  await refreshCodeAgentModels();
  await refreshCodeAgentModels();
  await vi.runAllTimersAsync();
  expect(fetch).toHaveBeenCalledTimes(1 + 4);
});

test("complete team drafts are restored from storage, and kept in memory if the storage fails", () => {
  const stored: Record<string, string> = { whole: '{"selectionKey":"k","name":"甲"}', keyless: "{}", broken: "{" };
  vi.stubGlobal("sessionStorage", { getItem: (key: string) => stored[key.split(":")[2] ?? ""] ?? null });
  expect(Object.keys(stored).map(persistedTeamDrafts.get)).toEqual([
    { selectionKey: "k", name: "甲" },
    undefined,
    undefined,
  ]);
  persistedTeamDrafts.set("unstored", { selectionKey: "m" });
  expect(persistedTeamDrafts.get("unstored")).toEqual({ selectionKey: "m" });
  persistedTeamDrafts.delete("unstored");
  expect(persistedTeamDrafts.get("unstored")).toBeUndefined();
});
