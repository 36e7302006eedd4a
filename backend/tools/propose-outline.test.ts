import { expect, test } from "vitest";
import { answered, type Call, threadWithModel, until } from "../testing/rig.ts";

const slidesServer = { url: "http://127.0.0.1:0", processToken: "s".repeat(32) };
const OUTLINE = "# 年报\n### P1: 封面\n### P2: 结论\n- 三点";
const propose = (outline: string): Call => ["propose_outline", { outline }];

test("the agent continues with the outline as the person has changed it, and the reply keeps this version", async () => {
  const { client, id, begin, outputs } = await threadWithModel({ slidesServer });
  const outlineKept = async () => (await client.history(id)).at(-1)?.extra?.outline;
  const nextRequest = () =>
    until(async () => (await client.call("pendingQuestions", {})).pending[0] ?? Promise.reject(new Error("None")));
  const changed = OUTLINE.replace("结论", "下一步");
  for (const [answer, told, kept] of [
    [undefined, /agrees/, OUTLINE],
    [{ outline: changed }, /has changed.*P2: 下一步/s, changed],
    [{ custom_input: "用蓝色" }, /agrees.*They add: 用蓝色/s, OUTLINE],
  ] as const) {
    await begin([propose(OUTLINE)]);
    const { requestId, outlineOf, questions } = await nextRequest();
    expect(outlineOf).toBe((await client.history(id)).at(-1)?.id);
    expect(await outlineKept()).toEqual({ text: OUTLINE, isAgreed: false });
    const answers = answer ? [{ question: questions[0]?.question ?? "", selected_options: [], ...answer }] : [];
    await client.call("answerQuestions", { body: { requestId, answers } });
    expect((await outputs())[0]).toMatch(told);
    expect(await outlineKept()).toEqual({ text: kept, isAgreed: true });
  }
  await begin([propose("第一页讲增长，第二页讲计划")]);
  expect((await outputs())[0]).toContain("### P1: 封面");
});

test("an outline stays unconfirmed if its turn is stopped or the backend restarts", async () => {
  const { client, model, id, params, restart } = await threadWithModel({ slidesServer });
  const waits = () => until(async () => expect((await client.call("pendingQuestions", {})).pending).toHaveLength(1));
  for (const end of [() => client.call("stopTurn", { params }), restart]) {
    model.script({ toolCalls: [{ name: "propose_outline", input: { outline: OUTLINE } }] });
    await client.send(id, "做年报");
    await waits();
    await end();
    await answered(client, id);
    const replies = (await client.history(id)).filter(({ type }) => type === "assistant");
    expect(replies.at(-1)?.extra?.outline).toEqual({ text: OUTLINE, isAgreed: false });
  }
});
