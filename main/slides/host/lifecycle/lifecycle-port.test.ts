import { expect, test } from "vitest";
import { CommittedShutdownError, ShutdownSequence } from "../../../base/index.ts";
import { NativeSlidesLifecyclePort } from "./lifecycle-port.ts";
import type { SlidesLifecycleResult } from "./records.ts";

const READY = { status: "ready", handle: "h3", permit: "p" } as const;
const DIRTY: SlidesLifecycleResult = { status: "decision-required", handle: "h2", dirtyDocumentIds: ["a", "b"] };
const BLOCKED: SlidesLifecycleResult = {
  status: "blocked",
  handle: "h1",
  operations: [
    { operationId: "export", cancellable: true, done: Promise.resolve() },
    { operationId: "save", cancellable: false, done: Promise.resolve() },
  ],
};

/** A port whose dependencies record their calls, and fail once at each step in `failing`. */
function rig(...answers: SlidesLifecycleResult[]) {
  const calls: string[] = [];
  const failing = new Set<string>();
  const step = (name: string) => async () => {
    calls.push(name);
    if (failing.delete(name)) throw new Error(`${name} failed`);
  };
  const gate = (name: string) => () => step(name)().then(() => answers.shift()!);
  const sequence = new ShutdownSequence();
  const steps = ["timers", "views"].map((key) => ({ key, run: step(key) }));
  const port = new NativeSlidesLifecyclePort(
    {
      begin: gate("begin"),
      continue: gate("continue"),
      resolve: gate("resolve"),
      cancel: (handle) => step(`cancel ${handle}`)(),
      commit: (permit) => sequence.run(permit, { close: step("workspace"), isCommitted: () => false }, steps),
      shutdown: step("shutdown"),
    },
    { beginQuiesce: step("hold"), cancelQuiesce: step("reopen"), commitQuiesce: step("close") },
    {
      arm: (effect: string) => step("arm")().then(() => `armed ${effect}`),
      commit: () => step("update")().then(() => true),
      abort: step("abort"),
    },
  );
  return { port, failing, taken: () => calls.splice(0).join(", ") };
}

test("an update goes through waiting and deciding, and starts only after host and admission have committed", async () => {
  const { port, taken } = rig(BLOCKED, DIRTY, READY);
  const first = await port.begin("install-update");
  expect(await port.begin("quit")).toBe(first);

  const cancel = (...operationIds: string[]) => port.continue("h1", { kind: "cancel-operations", operationIds });
  for (const ids of [[], ["save"], ["export", "export"]]) await expect(cancel(...ids)).rejects.toThrow("advertised");
  await expect(port.continue("h1", { kind: "wait", timeoutMs: 60_001 })).rejects.toThrow("between 0 and 60000");
  await cancel("export");
  await expect(cancel("export")).rejects.toThrow("Stale lifecycle handle");

  const save = (...ids: string[]) =>
    port.resolve(
      "h2",
      ids.map((documentId) => ({ documentId, decision: "save" })),
    );
  for (const ids of [["a"], ["a", "a"], ["a", "b", "c"]]) await expect(save(...ids)).rejects.toThrow("exactly once");
  expect(await save("b", "a")).toEqual({ kind: "ready", permit: "p", attemptId: first.attemptId });

  const armed = await port.armUpdateExecutor("p", "2.0");
  expect(await port.armUpdateExecutor("p", "3.0")).toBe(armed);
  await expect(port.commit("p")).rejects.toThrow("does not match");
  const committing = port.commit("p", armed);
  await expect(port.cancel(first.attemptId)).rejects.toThrow("Another lifecycle transition is in progress");
  expect(await committing).toEqual({ permit: "p", armedUpdateCommitted: true });
  await port.shutdown(await committing);
  expect(taken()).toBe("hold, begin, continue, resolve, arm, workspace, timers, views, close, update, shutdown");
});

test("after the point of no return, a failed commit reopens nothing, and is continued by the next attempt", async () => {
  const { port, failing, taken } = rig(READY);
  const { attemptId } = await port.begin("quit");
  await expect(port.armUpdateExecutor("p", "2.0")).rejects.toThrow("Only an update lifecycle");
  failing.add("views").add("close");
  await expect(port.commit("p")).rejects.toBeInstanceOf(CommittedShutdownError);
  expect(port.getRecoveryState("p")).toBe("pending");
  await expect(port.cancel(attemptId)).rejects.toThrow("already arming or committing");
  await expect(port.commit("p")).rejects.toThrow("close failed");
  await port.commit("p");
  expect(taken()).toBe("hold, begin, workspace, timers, views, views, close, close");
});

test("before the point of no return, a failed commit is rolled back, and decks can be opened again after the host's release", async () => {
  const { port, failing, taken } = rig(READY, { ...READY, permit: "q" });
  await port.begin("install-update");
  const armed = await port.armUpdateExecutor("p", "2.0");
  failing.add("workspace").add("cancel h3");
  await expect(port.commit("p", armed)).rejects.toThrow("cancel h3 failed");
  expect(taken()).toBe("hold, begin, arm, workspace, abort, cancel h3");
  await expect(port.commit("p", armed)).rejects.toThrow("rolled back; prepare again");
  expect([taken(), port.getRecoveryState("p")]).toEqual(["cancel h3, reopen", "cancelled"]);
  await port.begin("quit");
  expect(await port.commit("q")).toEqual({ permit: "q", armedUpdateCommitted: false });
});

test("the admission reopens after a begin that fails, and a cancel also aborts an armed update", async () => {
  const { port, failing, taken } = rig(READY);
  failing.add("begin");
  await expect(port.begin("quit")).rejects.toThrow("begin failed");
  const { attemptId } = await port.begin("install-update");
  await port.armUpdateExecutor("p", "2.0");
  expect(await port.cancel(attemptId)).toEqual({ kind: "cancelled", attemptId });
  expect(taken()).toBe("hold, begin, reopen, hold, begin, arm, cancel h3, abort, reopen");
});
