import { Worker } from "node:worker_threads";
import { expect, test, vi } from "vitest";
import { WorkThread } from "./work-thread.ts";

const SCRIPT = `const { parentPort } = require("node:worker_threads");
parentPort.on("message", (request) => {
  if (request === "endless") for (;;);
  if (request === "huge") for (const all = []; ; ) all.push(new Array(1e6).fill(all.length));
  parentPort.postMessage(request + "!");
});`;

test("work that is endless, too large or cancelled fails, and the next work is still done", async () => {
  // On a busy computer, the start of a thread could take longer than a short limit.
  const limits: AbortController[] = [];
  vi.spyOn(AbortSignal, "timeout").mockImplementation(() => {
    const limit = new AbortController();
    limits.push(limit);
    return limit.signal;
  });
  const start = () => new Worker(SCRIPT, { eval: true, resourceLimits: { maxOldGenerationSizeMb: 16 } });
  const thread = new WorkThread<string, string>(start, 3000);
  const asked = ["a", "endless", "b", "huge", "c"].map((request) => thread.ask(request));
  const givenUp = new AbortController();
  const waiting = thread.ask("d", givenUp.signal);
  givenUp.abort(new Error("The person pressed stop"));
  await expect(waiting).rejects.toThrow("pressed stop");
  await expect.poll(() => limits.length).toBe(2);
  limits[1]?.abort(new DOMException("The time is up", "TimeoutError"));
  expect(await Promise.allSettled(asked)).toMatchObject([
    { value: "a!" },
    { reason: { name: "TimeoutError" } },
    { value: "b!" },
    { reason: { code: "ERR_WORKER_OUT_OF_MEMORY" } },
    { value: "c!" },
  ]);

  const stop = new AbortController();
  const endless = thread.ask("endless", stop.signal);
  setTimeout(() => stop.abort(new Error("The person pressed stop")), 200);
  await expect(endless).rejects.toThrow("pressed stop");
  expect(await thread.ask("e")).toBe("e!");
});
