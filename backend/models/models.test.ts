import { expect, test } from "vitest";
import { DESKTOP_CAPABILITY_HEADER } from "../../shared/conversation/index.ts";
import { API_KEY, CAPABILITY } from "../testing/client.ts";
import { answered, filesHolding, scriptedModel, startRig } from "../testing/rig.ts";

test("a key outlasts a restart, is in no file or answer, and goes to no other host", async () => {
  const { client, model, dataRoot, restart } = await startRig();
  const { id } = await client.addModel(model.url);
  expect(filesHolding(dataRoot, API_KEY)).toEqual([]);
  await restart();
  const list = await client.call("listModels", {});
  expect(list).toMatchObject({ keysPersist: true, models: [{ apiKeySuffix: "4471", keyMissing: false }] });
  expect(JSON.stringify(list)).not.toContain(API_KEY);

  model.script({ status: 503 }, { text: "OK" }, { status: 403, error: `Not for ${API_KEY}` });
  expect(await client.call("testModel", { body: { id } })).toMatchObject({ ok: true });
  expect(model.requests.at(-1)).toMatchObject({ apiKey: API_KEY, model: "small" });
  expect(await client.call("testModel", { body: { id } })).toEqual({
    ok: false,
    status: 403,
    message: "AI provider returned HTTP 403: Not for [REDACTED]",
  });

  const stranger = await scriptedModel();
  await expect(client.call("testModel", { body: { id, baseUrl: stranger.url } })).rejects.toThrow("MODEL_KEY_REQUIRED");
  await expect(client.call("changeModel", { params: { id }, body: { baseUrl: stranger.url } })).rejects.toThrow(
    "MODEL_KEY_REQUIRED",
  );
  expect(stranger.requests).toEqual([]);
});

test("the test of a model sends the same as a conversation, and corrects its address", async () => {
  const { client, model } = await startRig();
  model.fallback = { text: "OK" };
  model.serve("/chat/completions", (_, response) => response.writeHead(404).end("Not here"));
  const form = { name: "small", protocol: "openai", apiKey: API_KEY } as const;
  expect(await client.call("testModel", { body: { ...form, baseUrl: model.url } })).toMatchObject({
    ok: true,
    baseUrl: `${model.url}/v1`,
  });
  expect(model.requests).toMatchObject([{ tools: ["read_calendar"], toolOutputs: ["Monday"] }]);

  // Simulates a program with a very small context: it accepts a greeting, but not an agent's instructions.
  model.fallback = ({ body }) =>
    JSON.stringify(body).split(" ").length > 4096
      ? { status: 400, error: "Cannot truncate prompt with n_keep (9100) >= n_ctx (4096)" }
      : { text: "OK" };
  expect(await client.call("testModel", { body: { ...form, baseUrl: `${model.url}/v1` } })).toMatchObject({
    ok: false,
    status: 400,
  });
});

test("a local program that cuts long requests without an error doesn't pass the test", async () => {
  const { client, model } = await startRig();
  const test = () =>
    client.call("testModel", { body: { name: "m", protocol: "openai", baseUrl: `${model.url}/v1`, apiKey: "" } });
  model.script({ text: "OK", usage: { inputTokens: 9120, outputTokens: 1 } });
  expect(await test()).toMatchObject({ ok: true });
  for (const inputTokens of [2048, 8192]) {
    model.script({ text: "How can I help?", usage: { inputTokens, outputTokens: 5 } });
    expect(await test()).toMatchObject({ ok: false, message: expect.stringContaining(`length of ${inputTokens}`) });
  }
});

test.each([
  ["Ollama", { "/api/ps": { models: [{ name: "m:latest", context_length: 4096 }] } }],
  [
    "LM Studio",
    { "/api/v0/models": { data: [{ id: "m", max_context_length: 131_072, loaded_context_length: 4096 }] } },
  ],
  ["llama.cpp", { "/props?model=m": { default_generation_settings: { n_ctx: 4096 } } }],
  ["vLLM", { "/v1/models": { data: [{ id: "m", max_model_len: 4096 }] } }],
])("%s reports a context that is too short, so the model isn't used", async (_, pages) => {
  const { client, model } = await startRig();
  for (const [path, page] of Object.entries(pages))
    model.serve(path, (_, response) => response.end(JSON.stringify(page)));
  await client.addModel(`${model.url}/v1`, { models: [{ name: "m" }] });
  const { id } = await client.newThread();
  await client.send(id, "你好");
  expect((await answered(client, id))?.extra?.errorFallback?.error_code).toBe("CONTEXT_TOO_SMALL");
  expect(model.requests).toEqual([]);
});

test("the desktop may use the model that was chosen last, and never sees its key", async () => {
  const { client, model } = await startRig();
  await client.addModel(model.url, { models: [{ name: "small" }, { name: "large" }] });
  await client.call("createThread", { body: { preferredModel: "small" } });
  const large = (await client.call("listModels", {})).models.find(({ name }) => name === "large");
  await client.call("chooseModel", { params: { id: `${large?.id}` } });
  const vouched = { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY };
  const { model: lent } = await client.call("lentModel", {}, vouched);
  expect(lent).toEqual({ id: expect.any(String), name: "large", protocol: "openai", baseUrl: model.url });

  const request = new File([JSON.stringify({ model: "large", messages: [] })], "request.json");
  const ask = (path: string, headers: Record<string, string> = vouched) =>
    client.call("askLentModel", { params: { id: `${lent?.id}` }, body: { path, request } }, headers);
  model.script({ raw: { body: '{"said":"好"}', contentType: "application/json" } });
  expect(await ask("/chat/completions")).toEqual({ said: "好" });
  expect(model.requests).toMatchObject([{ apiKey: API_KEY, model: "large" }]);
  await expect(ask("@elsewhere.example/chat/completions")).rejects.toThrow("INVALID_REQUEST");
  await expect(ask("/chat/completions", {})).rejects.toThrow("FORBIDDEN");
});

test("an editor gets an error if its request is too long for the model that it uses", async () => {
  const { client, model } = await startRig();
  model.serve("/api/ps", (_, response) => response.end('{"models":[{"name":"small:latest","context_length":16384}]}'));
  const { id } = await client.addModel(`${model.url}/v1`);
  const ask = (text: string, picture: string) => {
    const messages = [{ role: "user", content: `${text} data:image/png;base64,${picture}` }];
    const request = new File([JSON.stringify({ messages })], "request.json");
    const vouched = { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY };
    return client.call("askLentModel", { params: { id }, body: { path: "/chat/completions", request } }, vouched);
  };
  model.fallback = { raw: { body: '{"said":"好"}', contentType: "application/json" } };
  await expect(ask("预算".repeat(10_000), "")).rejects.toThrow("context length of 16384 tokens");
  expect(model.requests).toEqual([]);
  expect(await ask("预算".repeat(5000), "A".repeat(90_000))).toEqual({ said: "好" });
});

test("without a key store a key lasts until the backend stops, and is then asked for again", async () => {
  const { client, model, dataRoot, restart } = await startRig({ keyStore: false });
  const { id } = await client.addModel(model.url, { models: [{ name: "small" }, { name: "large" }] });
  const thread = await client.newThread();
  expect(filesHolding(dataRoot, API_KEY)).toEqual([]);
  await restart();
  expect(await client.call("listModels", {})).toMatchObject({
    keysPersist: false,
    models: [{ keyMissing: true }, { keyMissing: true }],
  });
  await client.send(thread.id, "一");
  expect((await answered(client, thread.id))?.extra?.errorFallback?.error_code).toBe("MODEL_KEY_REQUIRED");

  await client.call("changeModel", { params: { id }, body: { apiKey: API_KEY } });
  model.script({ text: "好" });
  await client.send(thread.id, "二", { model: "large" });
  await answered(client, thread.id);
  expect(model.requests).toMatchObject([{ apiKey: API_KEY, model: "large" }]);
});

test("models with the same name are distinguished by their keys, and a thread keeps using its own", async () => {
  const { client, model } = await startRig();
  const first = await client.addModel(model.url);
  const duplicate = async (apiKey: string) =>
    (await client.call("findDuplicateModel", { body: { name: "small", baseUrl: `${model.url}/`, apiKey } })).kind;
  expect([await duplicate(API_KEY), await duplicate("other")]).toEqual(["exact_duplicate", "same_name"]);
  await expect(client.addModel(model.url, { models: [{ name: "new" }, { name: "small" }] })).rejects.toThrow(
    "MODEL_EXISTS",
  );
  expect((await client.addModel(model.url, { overwriteModels: ["small"] })).id).toBe(first.id);
  const { id, accountRef, apiKeySuffix } = await client.addModel(model.url, { apiKey: "other" });
  expect(apiKeySuffix).toBe("");
  expect((await client.call("listModels", {})).models).toHaveLength(2);

  const thread = await client.call("createThread", {
    body: { preferredModel: "small", preferredModelAccountRef: accountRef },
  });
  model.fallback = { text: "好" };
  const ask = async () => {
    await client.send(thread.id, "问");
    await answered(client, thread.id);
    return model.requests.at(-1);
  };
  expect(await ask()).toMatchObject({ model: "small", apiKey: "other" });
  await client.call("changeModel", { params: { id }, body: { name: "renamed", apiKey: "third" } });
  expect(await ask()).toMatchObject({ model: "renamed", apiKey: "third" });
  await client.call("deleteModel", { params: { id } });
  expect(await ask()).toMatchObject({ model: "small", apiKey: API_KEY });
});

test("a model that an expert uses is only replaced if that is confirmed", async () => {
  const { client, model } = await startRig();
  const { accountRef } = await client.addModel(model.url);
  await client.call("createExpert", { body: { displayName: "财务顾问", defaultModel: "small", accountRef } });
  const replace = (force: boolean) =>
    client.addModel(model.url, { models: [{ name: "small", contextWindow: 9000 }], overwriteModels: ["small"], force });
  await expect(replace(false)).rejects.toThrow('"conflicts":[{"model":"small","agentName":"财务顾问"}]');
  expect(await replace(true)).toMatchObject({ contextWindow: 9000 });
});
