import { expect, test } from "vitest";
import { answered, threadWithModel } from "../testing/rig.ts";

test("votes are kept with their replies, and guide the answers that follow", async () => {
  const { client, model, id, params, restart } = await threadWithModel();
  model.fallback = ({ userTexts }) => ({ text: `答${userTexts.at(-1)}` });
  const ask = async (text: string) => {
    await client.send(id, text);
    return (await answered(client, id))?.id ?? "";
  };
  const votes = () => client.call("feedbackByThread", { params: { threadId: id } });
  const vote = (messageId: string, how: "up" | "down", reason?: string) =>
    client.call("submitFeedback", { body: { messageId, vote: how, reason } });

  const first = await ask("一");
  const second = await ask("二");
  expect(model.requests.at(-1)?.system).not.toContain("答一");
  await vote(first, "up");
  await vote(first, "down", "太长了");
  expect(await vote(second, "up")).toEqual({ vote: "up", reason: null, timestamp: expect.any(Number) });
  await restart();
  expect(await votes()).toMatchObject({ [first]: { vote: "down", reason: "太长了" }, [second]: { vote: "up" } });

  await ask("三");
  expect(model.requests.at(-1)?.system).toMatch(/Not good: .*答一.*太长了\n- Good: .*答二/);
  await client.call("clearFeedback", { params: { messageId: second } });
  await client.call("deleteExchange", { params: { ...params, messageId: first } });
  expect(await votes()).toEqual({});
  await expect(vote(first, "up")).rejects.toThrow("404");
  const [question] = await client.history(id);
  await expect(vote(question?.id ?? "", "up")).rejects.toThrow("404");
});
