import { expect, onTestFinished, test, vi } from "vitest";
import { filesHolding, threadWithModel } from "../testing/rig.ts";

const ANSWERS: Readonly<Record<string, unknown>> = {
  "api.bochaai.com": {
    data: {
      webPages: {
        value: [{ name: "年报", url: "https://a.cn/1", summary: "", snippet: "收入增长", datePublished: null }],
      },
    },
  },
  "open.bigmodel.cn": {
    search_result: [{ title: "年报", link: "https://a.cn/1", content: "收入增长" }, { title: "无链接" }],
  },
  "api.tavily.com": { results: [{ title: "年报", url: "https://a.cn/1", content: "收入增长" }] },
  "api.search.brave.com": {
    web: { results: [{ title: "年报", url: "https://a.cn/1", description: "<strong>收入</strong>增长" }] },
  },
};

test("agents search with the engine that has a key, and go on to the next when one fails", async () => {
  const { client, dataRoot, run, model } = await threadWithModel();
  const direct = { mode: "none", hostname: "", port: "", exceptions: "", authEnabled: false, username: "" } as const;
  await client.call("saveProxyConfig", { body: direct });
  const asked: string[] = [];
  let failing = "";
  const { fetch } = globalThis;
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal("fetch", (address: string, init: RequestInit) => {
    const { hostname } = new URL(address);
    if (!(hostname in ANSWERS)) return fetch(address, init);
    asked.push(hostname);
    return Response.json(hostname === failing ? { error: "no credit" } : ANSWERS[hostname], {
      status: hostname === failing ? 402 : 200,
    });
  });
  const setKey = (engineId: "bocha" | "brave" | "tavily" | "zhipu", value: string) =>
    client.call("saveSearchKey", { body: { engineId, value } });
  const search = () => run(["web_search", { query: "某公司 年报" }]);
  const found = "1. 年报\nhttps://a.cn/1\n收入增长";

  await run(["list_files", {}]);
  expect(model.requests[0]?.system).toContain("联网搜索");
  for (const engine of ["bocha", "zhipu", "tavily", "brave"] as const) {
    expect((await setKey(engine, "sk-secret")).configured).toEqual([engine]);
    expect(await search()).toEqual([found]);
    await setKey(engine, "");
  }
  expect(asked).toEqual(Object.keys(ANSWERS));

  await setKey("bocha", "sk-secret");
  await setKey("tavily", "sk-secret");
  expect(filesHolding(dataRoot, "sk-secret")).toEqual([]);
  failing = "api.bochaai.com";
  expect(await search()).toEqual([found]);
  await setKey("tavily", "");
  expect(await search()).toEqual([expect.stringContaining("no credit")]);
});
