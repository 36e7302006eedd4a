import { expect, test } from "vitest";
import {
  CommittedShutdownError,
  NativeSlidesLifecyclePort,
  type SlidesLifecycleResult,
} from "../../slides-host/index.ts";
import { SlidesGate } from "./gate.ts";
import { WindowAdmission } from "./window-admission.ts";

const handle = "handle";
const READY = { status: "ready", handle, permit: "permit" } as const;
const UNSAVED = { status: "decision-required", handle, dirtyDocumentIds: ["a", "b"] } as const;
const BUSY = {
  status: "blocked",
  handle,
  operations: [
    { operationId: "export", cancellable: true },
    { operationId: "save", cancellable: false },
  ],
} as const;

/** The real port, over a host that answers with `results` in turn; the person presses the buttons in `presses`. */
function scripted(results: readonly object[], presses: string[] = [], commitFailures: Error[] = []) {
  const left = [...results] as SlidesLifecycleResult[];
  const told: unknown[] = [];
  const step = async (what: unknown) => {
    told.push(what);
    return left.shift() ?? READY;
  };
  const host = {
    begin: step,
    continue: (_: string, action: unknown) => step(action),
    resolve: (_: string, decisions: unknown) => step(decisions),
    cancel: async () => void told.push("cancel"),
    async commit() {
      told.push("commit");
      if (commitFailures.length > 0) throw commitFailures.shift();
    },
    shutdown() {},
  };
  const gate = new SlidesGate(new NativeSlidesLifecyclePort(host, new WindowAdmission()), async (question) => {
    const press = presses.shift();
    const choice = [...question.choices, question.dismissal].find(([label]) => label === press);
    if (!choice) throw new Error("The box could not be shown");
    return choice[1];
  });
  return { gate, told };
}

test("callers share one run, which ends what can be ended and gives all decks one decision", async () => {
  const { gate, told } = scripted([BUSY, UNSAVED], ["取消可中止操作", "全部放弃"]);
  expect(await Promise.all([gate.drivePptxLifecycle("restart"), gate.drivePptxLifecycle("quit")])).toEqual([
    true,
    true,
  ]);
  expect(await gate.drivePptxLifecycle("os-shutdown")).toBe(true);
  const decisions = ["a", "b"].map((documentId) => ({ documentId, decision: "discard" }));
  expect(told).toEqual(["restart", { kind: "cancel-operations", operationIds: ["export"] }, decisions]);
});

test.each([
  ["the person calls it off", "quit", BUSY, ["取消退出"]],
  ["no box can be shown", "quit", UNSAVED, []],
  ["the system is shutting down", "os-shutdown", UNSAVED, ["全部放弃"]],
] as const)("when %s the attempt is given back, and the next one starts afresh", async (_, intent, result, presses) => {
  const { gate, told } = scripted([result], [...presses]);
  expect([await gate.drivePptxLifecycle(intent), await gate.drivePptxLifecycle("quit")]).toEqual([false, true]);
  expect(told).toEqual([intent, "cancel", "quit"]);
});

test.each([
  [new Error("disk full"), true, ["quit", "commit", "cancel", "quit", "commit"]],
  [new CommittedShutdownError(new Error("disk full")), false, ["quit", "commit", "commit"]],
])("after %s, editing can resume: %s", async (failure, isResumable, story) => {
  const { gate, told } = scripted([], [], [failure]);
  await gate.drivePptxLifecycle("quit");
  expect(await gate.shutDown()).toMatchObject({ ok: false, isResumable });
  await gate.drivePptxLifecycle("quit");
  expect([await gate.shutDown(), told]).toEqual([{ ok: true }, story]);
});
