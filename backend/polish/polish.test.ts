import { expect, test } from "vitest";
import { parsePromptPolishEvent, type RouteBody, routePath } from "../../shared/conversation/index.ts";
import { threadWithModel } from "../testing/rig.ts";

async function start() {
  const { client, model } = await threadWithModel();
  async function polish(body: RouteBody<"polishPrompt">) {
    const headers = { Authorization: `Bearer ${client.token}`, "Content-Type": "application/json" };
    const { status, text } = await client.raw("POST", routePath("polishPrompt"), headers, body);
    return {
      status,
      events: text
        .trim()
        .split("\n")
        .map((line) => JSON.parse(line)),
    };
  }
  return { client, model, polish };
}

test("a request comes back reworded, piece by piece, from the model that would answer", async () => {
  const { client, model, polish } = await start();
  await client.addModel(model.url, { models: [{ name: "large" }] });
  model.script({
    text: "请写一份周报，",
    more: (async function* () {
      yield "分三部分。\n";
    })(),
  });
  const { events } = await polish({ prompt: "写周报", purpose: ["幻灯片"], model: "large" });
  expect(events.map(parsePromptPolishEvent)).toMatchObject([
    { type: "start", roleId: "ombrelvarn" },
    { type: "delta", text: "请写一份周报，" },
    { type: "delta" },
    { type: "complete", polishedPrompt: "请写一份周报，分三部分。", model: { name: "large" } },
  ]);
  expect(model.requests[0]).toMatchObject({ model: "large", tools: [], system: expect.stringContaining("幻灯片") });
  expect(model.requests[0]?.userTexts[0]).toContain("写周报");
});

test("a failure is told in the stream, and an empty request refused", async () => {
  const { model, polish } = await start();
  model.script({ status: 401 });
  expect((await polish({ prompt: "写周报" })).events.at(-1)).toMatchObject({
    type: "error",
    error: { code: "MODEL_UNAUTHORIZED", message: expect.stringContaining("API Key") },
  });
  model.script({ text: " \n" });
  expect((await polish({ prompt: "写周报" })).events.at(-1)).toMatchObject({ error: { code: "EMPTY_ANSWER" } });
  expect((await polish({ prompt: "  " })).status).toBe(400);
});
