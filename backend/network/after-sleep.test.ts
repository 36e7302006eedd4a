import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { failingAfterSleep } from "./after-sleep.ts";

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] }));
afterEach(() => void vi.useRealTimers());

async function answerThatBegins() {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const writer = writable.getWriter();
  const response = await failingAfterSleep(new AbortController().signal, async (signal) => {
    signal.addEventListener("abort", () => void writer.abort(signal.reason).catch(() => {}));
    return new Response(readable);
  });
  const reader = response.body?.getReader();
  const say = async (text: string) => {
    const read = reader?.read();
    await writer.write(Buffer.from(text));
    return Buffer.from((await read)?.value ?? []).toString();
  };
  return { say, read: () => reader?.read(), leave: () => reader?.cancel() };
}

function sleep(): void {
  vi.setSystemTime(Date.now() + 3_600_000);
  vi.advanceTimersByTime(5000);
}

test("after a sleep, an answer only counts as interrupted if nothing more arrives", async () => {
  const [dead, alive] = [await answerThatBegins(), await answerThatBegins()];
  for (const { say } of [dead, alive]) expect(await say("一")).toBe("一");
  vi.advanceTimersByTime(240_000);
  sleep();
  expect(await alive.say("二")).toBe("二");
  const end = expect(dead.read()).rejects.toThrow("terminated");
  vi.advanceTimersByTime(25_000);
  await end;
  expect(await alive.say("三")).toBe("三");
  // Readers that have got the last message don't wait for the end of the stream.
  await alive.leave();
  await expect.poll(() => vi.getTimerCount()).toBe(0);
});
