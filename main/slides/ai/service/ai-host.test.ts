import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { AgentLoop, BUSY_PING, createIpcTransport, PROVIDER_IDS, type RunResult } from "../../../../ai-core/index.ts";
import { SCRIPTED_HOST, ScriptedModel } from "../../../../ai-core/testing/index.ts";
import { type PinnedNetwork, SYSTEM_NETWORK } from "../../../../machine/index.ts";
import type { AiSettings, AiStreamChunk } from "../../../../pptx-runtime/contract/index.ts";
import { deferred } from "../../../../shared/index.ts";
import { type ModelLender, PinnedAiNetworkEgress, PptxAiHost, RestrictedBrwRunner } from "../index.ts";
import { scratchFolder } from "../testing/scratch-folder.ts";

const SITE = `https://${SCRIPTED_HOST}`;
const TOOL = `const args = process.argv.slice(2);
if (args[1] === "fail") throw new Error(process.env.BRW_API_KEY);
const text = args[0] === "media-analyze" && require("fs").readFileSync(args[2], "utf8");
console.log("working\\n" + JSON.stringify({ data: { text, answer: args[1] + process.env.OTHER } }));`;

async function aiHost({ version = "1.4.2", ...given }: { version?: string; modelLender?: ModelLender } = {}) {
  const { folder, write } = scratchFolder();
  write("node_modules/@brellow/cli/package.json", JSON.stringify({ version }));
  write("node_modules/@brellow/cli/dist/index.js", TOOL);
  const model = await ScriptedModel.start();
  onTestFinished(() => model.close());
  const network: PinnedNetwork = {
    resolve: async () => ["93.184.216.34"],
    request(url, _, init) {
      const headers = { ...init.headers, "x-forwarded-host": url.host };
      return SYSTEM_NETWORK.request(new URL(model.url + url.pathname), "127.0.0.1", { ...init, headers });
    },
  };
  const events: AiStreamChunk[] = [];
  const listeners = new Set<(chunk: AiStreamChunk) => void>();
  const env = { BRW_API_KEY: "tool-secret", OTHER: "leaked" };
  const host = new PptxAiHost({
    userDataPath: folder,
    serviceOrigin: SITE,
    ...given,
    networkEgress: new PinnedAiNetworkEgress(network),
    brw: new RestrictedBrwRunner({ root: folder, home: folder, allowedSpoolRoot: join(folder, "spool"), env }),
    encryption: async () => ({
      encrypt: (text) => Buffer.from(text).reverse(),
      decrypt: (bytes) => `${Buffer.from(bytes).reverse()}`,
    }),
    emit(_view, _access, _name, chunk) {
      events.push(chunk);
      for (const listener of listeners) listener(chunk);
    },
    issueGeneratedPage: async (bytes) => `marker of ${Buffer.from(bytes)}`,
    buildLocalPage: async () => ({ ok: false, error: "unused" }),
  });
  const save = async (change: (settings: AiSettings) => unknown) => {
    const settings = await host.invoke(1, "a", "getAiSettings", []);
    change(settings);
    await host.invoke(1, "a", "setAiSettings", [settings]);
  };
  const stream = async (view: number, aiSettings: number) => {
    const request = {
      requestId: `r${view}`,
      settings: await host.invoke(1, "a", "getAiSettings", []),
      system: "",
      messages: [],
    };
    return host.invoke(view, "a", "aiStream", [request], { aiSettings });
  };
  return { folder, host, model, events, listeners, save, stream };
}

test("a chat can be continued with every provider, and none refuses the results of tools", async () => {
  const { host, model, listeners, save } = await aiHost();
  const shown = await host.invoke(1, "a", "getAiSettings", []);
  let end = deferred<RunResult | string>();
  const loop = new AgentLoop({
    transport: createIpcTransport({
      start: async (request) =>
        host.invoke(1, "a", "aiStream", [request], { aiSettings: await host.settingsRevision() }),
      cancel: () => {},
      onStream(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
      getSettings: () => shown,
      unknownErrorText: () => "unknown",
    }),
    skill: {
      id: "test",
      systemPrompt: "Be brief",
      tools: [{ name: "edit", description: "", inputSchema: { type: "object" } }],
      executeTool: ({ input }) => ({ output: `now ${input.to}`, summary: "" }),
    },
    events: { onDone: (result) => end.resolve(result), onError: (error) => end.resolve(error) },
  });
  const edit = (...colours: string[]) => ({
    thinking: "先想一想",
    toolCalls: colours.map((to) => ({ name: "edit", input: { to } })),
  });
  for (const provider of PROVIDER_IDS) {
    if (provider === "custom") continue;
    await save((settings) => {
      settings.provider = provider;
      if (provider !== "brellow") settings.providers[provider].apiKey = `key of ${provider}`;
    });
    end = deferred();
    model.script(edit("red", "green"), edit("blue"), { text: `${provider} is done` });
    loop.run("Colour it");
    expect(await end.promise).toMatchObject({ text: `${provider} is done` });
  }
  expect(model.refusals).toEqual([]);
});

test("without a key of its own, the panel uses the model of the conversations", async () => {
  const lent = { id: "m-1", name: "small", protocol: "openai", baseUrl: "http://localhost:1/v1" } as const;
  const { model, events, save, stream } = await aiHost({
    modelLender: {
      model: async () => lent,
      ask: ({ id }, address, init) =>
        fetch(model.url + new URL(address).pathname, { ...init, headers: { "x-api-key": id } }),
    },
  });
  await save((settings) => {
    settings.provider = "openai";
  });
  model.fallback = { text: "Lent" };
  await stream(1, 1);
  expect(events).toMatchObject([{ text: "Lent" }, { type: "done" }]);
  expect(model.requests).toMatchObject([{ model: "small", apiKey: "m-1" }]);
  await save(({ providers }) => Object.assign(providers.openai, { apiKey: "my-own" }));
  await stream(1, 2);
  expect(model.requests.at(-1)).toMatchObject({ model: "gpt-5.6-terra", apiKey: "my-own" });
});

test("the page hears that the provider is busy while the request waits to be repeated", async () => {
  const { model, events, stream } = await aiHost();
  model.script({ status: 429 }, { text: "Done" });
  await stream(1, 0);
  expect(events).toMatchObject([{ type: "ping", text: BUSY_PING }, { text: "Done" }, { type: "done" }]);
});

test("a stream only ends if its own provider changes, and the placeholder for a stored key is only valid for its provider", async () => {
  const { folder, host, model, events, save, stream } = await aiHost();
  model.fallback = { text: "So", hold: true };
  const running = stream(1, 0);
  await expect.poll(() => events).toHaveLength(1);
  expect(model.requests[0]).toMatchObject({ protocol: "anthropic", apiKey: "tool-secret" });
  await save(({ providers }) => Object.assign(providers.openai, { apiKey: " my-own-secret " }));
  await expect(stream(2, 0)).rejects.toMatchObject({ code: "AI_SETTINGS_CONFLICT" });
  await expect(save(({ providers }) => Object.assign(providers.xai, providers.openai))).rejects.toThrow(
    "belongs to openai, not xai",
  );
  expect(events).toHaveLength(1);
  await save(({ providers }) => Object.assign(providers.brellow, { model: "other" }));
  await running;
  expect(events.slice(1)).toMatchObject([{ type: "error", errorCode: "settings-changed" }]);
  await host.invoke(1, "a", "aiLogRunFailure", [
    { kind: "error", instruction: "my-own-secret tool-secret", streamed: "" },
  ]);
  expect(readFileSync(join(folder, "pptx-ai-run-failures.jsonl"), "utf8")).toContain('"[REDACTED] [REDACTED]"');
});

test("a fifth stream is refused, and each of the four reports its end once", async () => {
  const { host, model, events, stream } = await aiHost();
  model.fallback = { hold: true };
  const running = [1, 2, 3, 4].map((view) => stream(view, 0));
  await expect.poll(() => model.requests).toHaveLength(4);
  await expect(stream(5, 0)).rejects.toThrow("four active");
  await host.invoke(1, "a", "aiStreamCancel", ["r1"]);
  host.disposeView(2);
  await Promise.all(running.slice(0, 2));
  const operationIds = host.beginQuiesce().map(({ operationId }) => operationId);
  await expect(stream(5, 0)).rejects.toThrow("quiescing");
  expect(await host.continueQuiesce({ kind: "cancel-operations", operationIds })).toEqual([]);
  expect(events.map(({ type, requestId }) => type + requestId).sort()).toEqual([
    "doner1",
    "doner2",
    "doner3",
    "doner4",
  ]);
});

test("the tool gets values, staged files and its key, and nothing else", async () => {
  const { folder, host, model } = await aiHost();
  expect(await host.invoke(1, "a", "webSearch", ["--help"])).toMatchObject({ answer: " --helpundefined" });
  const { error } = await host.invoke(1, "a", "webSearch", ["fail"]);
  expect(error).toContain("Error: [REDACTED]");
  model.serve("/a", (_, response) => response.writeHead(200, { "content-type": "audio/mpeg" }).end("a song"));
  const analyze = (url: string) => host.invoke(1, "a", "analyzeMedia", [{ mediaUrls: [url], requirements: "" }]);
  expect(await analyze(`${SITE}/a`)).toEqual({ text: "a song" });
  expect(await analyze(`${SITE}/b`)).toEqual({ error: "Media download failed with HTTP 404" });
  expect(await analyze("https://10.0.0.1/a")).toEqual({ error: "Media URL contains a non-public HTTPS URL" });
  expect(readdirSync(join(folder, "spool"))).toEqual([]);
  expect(await (await aiHost({ version: "1.4.3" })).host.invoke(1, "a", "brwStatus", [])).toEqual({ available: false });
});

test("a page from the service is fetched through its link", async () => {
  const { host, model } = await aiHost();
  const answer = (data: object) => `progress\n${JSON.stringify({ status: "ok", data })}\n`;
  model.serve("/api/tool_cli/slide_generate", (_, response) => response.end(answer({ pptx_url: "ref" })));
  model.serve("/api/tool_cli/file/download", (_, response) => response.end(answer({ download_url: `${SITE}/deck` })));
  model.serve("/deck", (_, response) => response.end("the deck"));
  expect(await host.invoke(1, "a", "cloudGeneratePage", [{ brief: "Title" }])).toEqual({
    ok: true,
    marker: "marker of the deck",
  });
});
