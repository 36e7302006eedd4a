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
  ])("%o ends the run and takes it out of the history", async (reply, error) => {
    const { model, loop, run } = await conversation(protocol);
    model.script(EDIT, reply);
    expect(await run("Go")).toBe(error);
    expect(loop.messages).toEqual([]);
  });
});

test("a stop keeps what was said and hangs up; a reset tells nobody", async () => {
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

test("three broken calls in a row fail the run, which can stay in the history", async () => {
  const { model, run } = await conversation("anthropic", { keepFailedRuns: true });
  const broken = { toolCalls: [{ name: "edit", input: '{"to": ' }] };
  model.script(broken, broken, EDIT, broken, broken, broken, { text: "Sorry" });
  expect(await run("First")).toMatch(/unusable/);
  await run("Second");
  expect(model.requests[6]?.userTexts).toEqual(["First", "Second"]);
  expect(model.requests[6]?.toolOutputs[0]).toMatch(/failed to parse.*raw: {"to": \n/);
});

test("an empty answer is asked for again, and at the turn limit no tools are offered", async () => {
  const { model, run } = await conversation("openai", { maxTurns: 2 });
  model.script({ raw: { body: "data: [DONE]\n" } }, EDIT, EDIT, { text: "So far" });
  expect(await run("Go")).toMatchObject({ text: "So far", turnLimit: true });
  expect(model.requests.map(({ tools, images }) => tools.length + images.length)).toEqual([1, 1, 1, 0]);
});

test("a model that ends without a word is asked again, unless it has used its tools", async () => {
  const { model, run } = await conversation("gemini");
  model.script({ thinking: "Hm" }, EDIT, {});
  expect(await run("Go")).toMatchObject({ text: "", cancelled: false });
  expect(model.requests).toHaveLength(3);
});

test.each([
  [{ text: " The gist " }, "The gist"],
  [{ status: 403 }, "- User: One\n  Reply: aaa"],
])("a history over its budget is folded: %o", async (reply, summary) => {
  const { model, run } = await conversation("openai", { compaction: { maxBytes: 100, keepRecentBytes: 20 } });
  model.script({ text: "a".repeat(80) }, { text: "b".repeat(80) }, reply, { text: "Done" });
  for (const instruction of ["One", "Two", "Three"]) await run(instruction);
  expect(model.requests[3]?.userTexts).toEqual([
    expect.stringContaining(`(auto-compacted)]\n${summary}`),
    "Two",
    "Three",
  ]);
});
