import { setImmediate } from "node:timers/promises";
import { expect, it } from "vitest";
import { SaveQueue } from "./index.ts";

const MIB = 1024 * 1024;

/** Queues tasks. "A200" is a task of session A with 200 MiB. */
async function enqueueAll(tasks: string) {
  const queue = new SaveQueue();
  const running = new Map<string, () => void>();
  const refusals: string[] = [];
  for (const name of tasks.split(" ")) {
    const run = () => new Promise<void>((done) => running.set(name, done));
    const task = { sessionId: name[0]!, retainedBytes: Number(name.slice(1)) * MIB, run };
    queue.enqueue(task).catch((error) => refusals.push(`${name} ${error.code}`));
  }
  await setImmediate();
  return { queue, running, refusals };
}

it.each([
  ["A1 B1 C1", ["A1 B1", "B1 C1", "C1"], []],
  ["A1 A2 B1", ["A1 B1", "B1 A2", "A2"], []],
  ["A2048 B0", ["A2048", "B0"], []],
  ["A1 A2 A3", ["A1", "A2"], ["A3 SAVE_QUEUE_SESSION_FULL"]],
  ["A800 B300", ["A800"], ["B300 SAVE_QUEUE_SESSION_BUDGET"]],
  ["A1 B1 C200 D200 E200", ["A1 B1", "B1 C200", "C200 D200", "D200"], ["E200 SAVE_QUEUE_WORKSPACE_BUDGET"]],
  ["A-1 Bx", [], ["A-1 SAVE_QUEUE_SESSION_BUDGET", "Bx SAVE_QUEUE_SESSION_BUDGET"]],
])("runs %s as %j", async (tasks, expectedRounds, expectedRefusals) => {
  const { queue, running, refusals } = await enqueueAll(tasks);
  const rounds = [];
  for (const [name, finish] of running) {
    rounds.push([...running.keys()].join(" "));
    running.delete(name);
    finish();
    await setImmediate();
  }
  expect([rounds, refusals]).toEqual([expectedRounds, expectedRefusals]);
  expect(queue.inspect()).toEqual({ activeOperations: 0, activeBytes: 0, pendingOperations: 0, pendingBytes: 0 });
});

it("reports a failure to its caller before the session's next task runs", async () => {
  const queue = new SaveQueue();
  const task = { sessionId: "A", retainedBytes: 5 };
  const run = () => {
    throw new Error("broken");
  };
  const seen = queue.enqueue({ ...task, run }).catch((error) => [error.message, queue.inspect().activeBytes]);
  const next = queue.enqueue({ ...task, run: async () => "next" });
  expect([await seen, await next]).toEqual([["broken", 5], "next"]);
});
