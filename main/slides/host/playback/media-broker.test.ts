import { expect, test } from "vitest";
import { PptxMediaProtocolBroker } from "./media-broker.ts";

function granted() {
  const clock = { now: 0 };
  const broker = new PptxMediaProtocolBroker({ now: () => clock.now });
  const url = broker.issue({
    owner: 1,
    viewToken: "v",
    mime: "video/mp4",
    bytes: Buffer.from("0123456789"),
    isCurrent: () => true,
  });
  const ask = (Range: string, method = "GET") => broker.handle({ url, method, headers: new Headers({ Range }) });
  return { clock, ask };
}

test.each([
  ["bytes=7-", 206, "789"],
  ["bytes=-2", 206, "89"],
  ["bytes=8-99", 206, "89"],
  ["bytes=-0", 416, ""],
  ["bytes=10-", 416, ""],
  ["bytes=0-1,3-4", 416, ""],
])("%s", async (range, status, body) => {
  const answer = granted().ask(range);
  expect([answer.status, await answer.text()]).toEqual([status, body]);
});

test("a grant doesn't expire while it is used", () => {
  const { clock, ask } = granted();
  const statuses = [9, 18, 28].map((minutes) => {
    clock.now = minutes * 60_000;
    return ask("bytes=0-", "HEAD").status;
  });
  expect(statuses).toEqual([206, 206, 404]);
});

test("a third response waits until one of two has ended", async () => {
  const { ask } = granted();
  const answers = [0, 1, 2].map(() => ask("bytes=0-"));
  await answers[0]?.body?.cancel();
  expect([...answers, ask("bytes=0-")].map(({ status }) => status)).toEqual([206, 206, 429, 206]);
});
