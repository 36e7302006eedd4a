import { describe, expect, onTestFinished, test } from "vitest";
import { deferred } from "../shared/index.ts";
import { AgentLoop, type AgentLoopOptions, createModelTransport, type ProtocolName, type RunResult } from "./index.ts";
import { ScriptedModel, SIGNATURE } from "./testing/index.ts";

const PICTURE = { base64: "AAAA", mime: "image/png" };
const EDIT = { toolCalls: [{ name: "edit", input: { to: "“标题”" } }] };

async function conversation(protocol: ProtocolName, options: Partial<AgentLoopOptions> = {}) {
  const model = await ScriptedModel.start();
  onTestFinished(() => model.close());
  const seen: unknown[] = [];
  let end = deferred<RunResult | string>();
  const loop = new AgentLoop({
    transport: createModelTransport(fetch, () => ({ protocol, baseUrl: model.url, model: "m", apiKey: "k-123456" })),
    skill: {
      id: "test",
      systemPrompt: "Be brief",
      tools: [{ name: "edit", description: "", inputSchema: {} }],
      executeTool: ({ input }) => ({ output: `now ${input.to}`, summary: "", mutated: true, images: [PICTURE] }),
    },
    captureSnapshot: () => "before",
    events: {
      onUsage: (usage) => seen.push(usage),
      onThinking: (text) => seen.push(text),
      onToolExecuted: ({ snapshotBefore }) => seen.push(snapshotBefore),
      onDone: (result) => end.resolve(result),
      onError: (error) => end.resolve(error),
    },
    ...options,
  });
  const run = (instruction: string) => {
    end = deferred();
    loop.run(instruction);
    return end.promise;
  };
  return { model, loop, run, seen };
}

describe.each(["openai", "anthropic", "gemini"] as const)("over %s", (protocol) => {
  test("a tool's output and picture, the model's thinking and a follow-up go into the next request", async () => {
    const followUps = [{ text: "And blue" }];
    const { model, run, seen } = await conversation(protocol, {
      toolImages: true,
      takeFollowUps: () => followUps.splice(0),
    });
    const usage = { inputTokens: 11, outputTokens: 3 };
    model.script({ ...EDIT, thinking: "先想", usage }, EDIT, { text: "改好了 🎉, as you asked", cutOff: true });
    expect(await run(`Use sk-${"x".repeat(16)}`)).toEqual({
      text: "改好了 🎉, as you asked",
      cancelled: false,
      turnLimit: false,
      truncated: true,
    });
    expect(seen).toEqual(["先想", usage, "before", undefined]);
    const second = model.requests[1];
    expect(second).toMatchObject({
      apiKey: "k-123456",
      system: "Be brief",
      tools: ["edit"],
      toolOutputs: ["now “标题”"],
      images: [PICTURE],
    });
    expect([second?.userTexts[0], second?.userTexts.at(-1)]).toEqual(["Use [REDACTED_API_KEY]", "And blue"]);
    expect(JSON.stringify(second?.body)).toContain(protocol === "openai" ? "先想" : SIGNATURE);
  });

  test.each([
    [{ status: 403 }, "AI provider returned HTTP 403: Scripted failure"],
    [{ text: "So", error: "k-123456 is wrong" }, "[REDACTED] is wrong"],
  ])("after the reply %o, the run fails and its messages are removed from the history", async (reply, error) => {
    const { model, loop, run } = await conversation(protocol);
    model.script(EDIT, reply);
    expect(await run("Go")).toBe(error);
    expect(loop.messages).toEqual([]);
  });
});

test("a stop keeps the text so far and closes the connection; a reset sends no events", async () => {
  const ends: unknown[] = [];
  let interrupt = () => loop.cancel();
  const { model, loop } = await conversation("openai", {
    events: { onText: () => interrupt(), onDone: (result) => ends.push(result) },
  });
  model.fallback = { text: "Half", hold: true };
  loop.run("Go");
  await expect.poll(() => model.requests[0]?.closed).toBe(true);
  interrupt = () => loop.reset();
  loop.run("Again");
  await expect.poll(() => model.requests[1]?.closed).toBe(true);
  expect(model.requests[1]?.assistantTexts).toEqual(["Half"]);
  expect([ends, loop.messages]).toEqual([[{ text: "Half", cancelled: true, turnLimit: false }], []]);
});

test("a run fails after three malformed tool calls in a row, and its messages can be kept in the history", async () => {
  const { model, run } = await conversation("anthropic", { keepFailedRuns: true });
  const broken = { toolCalls: [{ name: "edit", input: '{"to": ' }] };
  model.script(broken, broken, EDIT, broken, broken, broken, { text: "Sorry" });
  expect(await run("First")).toMatch(/unusable/);
  await run("Second");
  expect(model.requests[6]?.userTexts).toEqual(["First", "Second"]);
  expect(model.requests[6]?.toolOutputs[0]).toMatch(/failed to parse.*raw: {"to": \n/);
});

test("an empty answer is requested again, and the last request before the turn limit offers no tools", async () => {
  const { model, run } = await conversation("openai", { maxTurns: 2 });
  model.script({ raw: { body: "data: [DONE]\n" } }, EDIT, EDIT, { text: "So far" });
  expect(await run("Go")).toMatchObject({ text: "So far", turnLimit: true });
  expect(model.requests.map(({ tools, images }) => tools.length + images.length)).toEqual([1, 1, 1, 0]);
});

test("a model that answers without text is asked again, unless it has used its tools", async () => {
  const { model, run } = await conversation("gemini");
  model.script({ thinking: "Hm" }, EDIT, {});
  expect(await run("Go")).toMatchObject({ text: "", cancelled: false });
  expect(model.requests).toHaveLength(3);
});

test.each([
  [{ text: " The gist " }, "The gist"],
  [{ status: 403 }, "- User: One\n  Reply: aaa"],
])("a history over its limit is summarised: %o", async (reply, summary) => {
  const { model, run } = await conversation("openai", { compaction: { maxBytes: 100, keepRecentBytes: 20 } });
  model.script({ text: "a".repeat(80) }, { text: "b".repeat(80) }, reply, { text: "Done" });
  for (const instruction of ["One", "Two", "Three"]) await run(instruction);
  expect(model.requests[3]?.userTexts).toEqual([
    expect.stringContaining(`(auto-compacted)]\n${summary}`),
    "Two",
    "Three",
  ]);
});

test("old outputs are shortened to whole lines, after the model was told to write down what matters", async () => {
  const clause = (number: number) => `${number}. 违约金为26,182,998.${number}元，于收到通知后支付。`;
  const clauses = Array.from({ length: 90 }, (_, index) => clause(index + 10)).join("\n");
  const { model, run } = await conversation("openai", { compaction: { maxBytes: 40_000, forewarns: true } });
  const read = { toolCalls: [{ name: "edit", input: { to: clauses } }] };
  model.script(read, read, read, read, { text: "Done" });
  await run("Compare");
  const outputs = model.requests.map(({ toolOutputs }) => toolOutputs);
  const isForewarned = (output = "") => output.includes("First write down what matters");
  expect(outputs.slice(1).map((all) => isForewarned(all.at(-1)))).toEqual([false, false, true, true]);
  const [kept = "", mark] = outputs[4]?.[0]?.split("\n…") ?? [];
  expect(mark).toBe("(output truncated: too long)");
  expect(`now ${clauses}`.startsWith(`${kept}\n`)).toBe(true);
  expect(kept.length).toBeGreaterThan(900);
  expect(outputs[4]?.slice(2).map((output) => output.startsWith(`now ${clauses}`))).toEqual([true, true]);
});

describe("a model with a short context", () => {
  const LONG = `${"预算".repeat(4000)}。`;
  const read = { toolCalls: [{ name: "edit", input: { to: LONG } }] };

  test("gets a shorter history after it has refused one, but the whole question", async () => {
    const { model, run } = await conversation("openai");
    model.script(read, { text: "Noted" });
    await run("First");
    const tooLong = { status: 400, error: "request (9120 tokens) exceeds the available context size (6000 tokens)" };
    model.script(tooLong, { text: "Done" });
    const question = `What was it? ${"Please. ".repeat(200)}`;
    expect(await run(question)).toMatchObject({ text: "Done" });
    const [refused, answered] = model.requests.slice(-2).map(({ toolOutputs: [output = ""] }) => output.length);
    expect([refused, answered]).toEqual([LONG.length + 4, expect.closeTo(1000, -2)]);
    expect(model.requests.at(-1)?.userTexts.at(-1)).toBe(question);
  });

  test.each([
    [undefined, "Done"],
    [16_000, "How can I help?"],
  ])(
    "is recognised by the number of tokens that it reports, unless its program states a context of %s",
    async (tokens, answer) => {
      const { model, run } = await conversation("openai", { contextTokens: async () => tokens });
      model.script(read, { text: "How can I help?", usage: { inputTokens: 2000, outputTokens: 5 } }, { text: "Done" });
      expect(await run("Go")).toMatchObject({ text: answer });
    },
  );

  test("gets outputs of tools that are shortened to fit", async () => {
    const { model, run } = await conversation("openai", { contextTokens: async () => 6000 });
    model.script({ toolCalls: [...read.toolCalls, ...read.toolCalls] }, { text: "Done" });
    expect(await run("Go")).toMatchObject({ text: "Done" });
    for (const output of model.requests[1]?.toolOutputs ?? [])
      expect(output).toMatch(/^now (预算){400,600}预?\n\(This is cut off here/);
  });

  test("still gets the whole output of the last tool after many steps", async () => {
    const { model, run } = await conversation("openai", { contextTokens: async () => 6000, maxTurns: 120 });
    const step = (to: string) => ({ toolCalls: [{ name: "edit", input: { to } }] });
    model.script(...Array.from({ length: 60 }, (_, index) => step(`page ${index} ${"预算".repeat(60)}`)));
    model.script({ text: "Done" });
    expect(await run("Read all of it")).toMatchObject({ text: "Done" });
    for (const [index, { userTexts, toolOutputs }] of model.requests.slice(1).entries()) {
      expect(userTexts).toEqual(["Read all of it"]);
      expect(toolOutputs.at(-1)).toBe(`now page ${index} ${"预算".repeat(60)}`);
    }
  });

  test.each([
    [1000, "Go", /context length of 1000 tokens is too small/],
    [16_000, LONG.repeat(5), /too long for the model's context length of 16000/],
  ])("isn't sent a request that can't fit into %i tokens", async (tokens, instruction, error) => {
    const { model, run } = await conversation("openai", { contextTokens: async () => tokens });
    expect(await run(instruction)).toMatch(error);
    expect(model.requests).toEqual([]);
  });
});
