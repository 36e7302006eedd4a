import { setImmediate as nextTask } from "node:timers/promises";
import { expect, test } from "vitest";
import { AsyncMutex, deferred } from "../../../shared/index.ts";
import { DocumentMutationCoordinator } from "./document-chain.ts";

test("the mutex runs sections in call order, holds through their waits, and outlives a failure", async () => {
  const mutex = new AsyncMutex();
  const gate = deferred();
  const log: string[] = [];
  const outcomes = Promise.allSettled([
    mutex.run(async () => {
      log.push("first");
      await gate.promise;
      throw new Error("first failed");
    }),
    mutex.run(() => log.push("second")),
  ]);
  expect(log).toEqual([]);
  await nextTask();
  expect(log).toEqual(["first"]);
  gate.resolve();
  expect(await outcomes).toMatchObject([{ reason: { message: "first failed" } }, { value: 2 }]);
});

test("a document's chain waits only for that document, and goes on after a failure", async () => {
  const chain = new DocumentMutationCoordinator();
  const gates = [deferred(), deferred()] as const;
  const log: string[] = [];
  const step = (documentId: string, name: string, wait?: Promise<void>) =>
    chain.run(documentId, async () => {
      log.push(name);
      await wait;
    });
  const early = Promise.allSettled([step("a", "a1", gates[0].promise), step("a", "a2", gates[1].promise)]);
  await step("b", "b1");
  expect(log).toEqual(["a1", "b1"]);

  gates[0].resolve();
  await nextTask();
  const late = step("a", "a3");
  await nextTask();
  expect(log).toEqual(["a1", "b1", "a2"]);
  gates[1].reject(new Error("a2 failed"));
  await late;
  expect((await early).map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  expect(log.at(-1)).toBe("a3");
});
