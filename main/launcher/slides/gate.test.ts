import { expect, test } from "vitest";
import { CommittedShutdownError } from "../../base/index.ts";
import type { DeferredUpdateEffect } from "../../services/index.ts";
import { NativeSlidesLifecyclePort, type SlidesLifecycleResult } from "../../slides/host/index.ts";
import { SlidesGate } from "./gate.ts";
import { WindowAdmission } from "./window-admission.ts";

const handle = "handle";
const READY = { status: "ready", handle, permit: "permit" } as const;
const UNSAVED = { status: "decision-required", handle, dirtyDocumentIds: ["a", "b"] } as const;
const BUSY = {
  status: "blocked",
  handle,
  operations: [
    { operationId: "export", cancellable: true, done: Promise.resolve() },
    { operationId: "save", cancellable: false, done: Promise.resolve() },
  ],
} as const;

/** The real port with a host that returns `results` in turn. The person presses the buttons in `presses`. */
function scripted(
  results: readonly object[],
  presses: string[] = [],
  failures: Record<string, Error> = {},
  unsavedWorkbooks: readonly string[] = [],
) {
  const asked: unknown[] = [];
  const left = [...results] as SlidesLifecycleResult[];
  const told: unknown[] = [];
  const step = async (what: unknown) => {
    told.push(what);
    return left.shift() ?? READY;
  };
  const note = async (what: string) => {
    told.push(what);
    const failure = failures[what];
    delete failures[what];
    if (failure) throw failure;
  };
  const host = {
    begin: step,
    continue: (_: string, action: unknown) => step(action),
    resolve: (_: string, decisions: unknown) => step(decisions),
    cancel: () => note("cancel"),
    commit: () => note("commit"),
    shutdown() {},
  };
  const updates = {
    arm: ({ executable }: DeferredUpdateEffect) => note("arm").then(() => executable),
    commit: () => note("release").then(() => true),
    abort: () => note("abort"),
  };
  const ask: ConstructorParameters<typeof SlidesGate>[1] = async (question) => {
    asked.push(`${question.message}${question.detail?.split("\n\n")[0]}`);
    const press = presses.shift();
    const choice = [...question.choices, question.dismissal].find(([label]) => label === press);
    if (!choice) throw new Error("The box could not be shown");
    return choice[1];
  };
  const port = new NativeSlidesLifecyclePort(host, new WindowAdmission(), updates);
  return {
    gate: new SlidesGate(port, ask, {
      deck: (documentId) => `${documentId}.pptx`,
      unsavedWorkbooks: async () => unsavedWorkbooks,
    }),
    told,
    asked,
  };
}

test("several callers share one run, which ends all work, and asks a single question about all decks", async () => {
  const { gate, told } = scripted([BUSY, UNSAVED], ["取消可中止操作", "全部放弃"]);
  expect(await Promise.all([gate.drivePptxLifecycle("restart"), gate.drivePptxLifecycle("quit")])).toEqual([
    true,
    true,
  ]);
  expect(await gate.drivePptxLifecycle("os-shutdown")).toBe(true);
  const decisions = ["a", "b"].map((documentId) => ({ documentId, decision: "discard" }));
  expect(told).toEqual(["restart", { kind: "cancel-operations", operationIds: ["export"] }, decisions]);
});

test("the same question also covers unsaved workbooks", async () => {
  const { gate, asked } = scripted([UNSAVED], ["全部保存"], {}, ["预算.xlsx"]);
  expect([await gate.drivePptxLifecycle("quit"), gate.workbookDecision]).toEqual([true, "save"]);
  expect(asked).toEqual(["有 2 个演示文稿和 1 个工作簿尚未保存。a.pptx\nb.pptx\n预算.xlsx"]);
});

test.each([
  ["the person calls it off", "quit", BUSY, ["取消退出"]],
  ["no box can be shown", "quit", UNSAVED, []],
  ["the system is shutting down", "os-shutdown", UNSAVED, ["全部放弃"]],
] as const)(
  "when %s, the attempt is cancelled, and the next one starts from the beginning",
  async (_, intent, result, presses) => {
    const { gate, told } = scripted([result], [...presses]);
    expect([await gate.drivePptxLifecycle(intent), await gate.drivePptxLifecycle("quit")]).toEqual([false, true]);
    expect(told).toEqual([intent, "cancel", "quit"]);
  },
);

test.each([
  [new Error("disk full"), true, ["quit", "commit", "cancel", "quit", "commit"]],
  [new CommittedShutdownError(new Error("disk full")), false, ["quit", "commit", "commit"]],
])("after %s, editing can resume: %s", async (failure, isResumable, story) => {
  const { gate, told } = scripted([], [], { commit: failure });
  await gate.drivePptxLifecycle("quit");
  expect(await gate.shutDown()).toMatchObject({ ok: false, isResumable });
  await gate.drivePptxLifecycle("quit");
  expect([await gate.shutDown(), told]).toEqual([{ ok: true, isUpdateCommitted: false }, story]);
});

const UPDATE = { executable: "executor", args: ["script"] };

test("before an update, decks can't be discarded, and its executor is only released after they have closed", async () => {
  const { gate, told } = scripted([UNSAVED, UNSAVED], ["全部放弃", "全部保存"]);
  expect([await gate.drivePptxLifecycle("install-update"), await gate.drivePptxLifecycle("install-update")]).toEqual([
    false,
    true,
  ]);
  expect(await gate.shutDown(UPDATE)).toEqual({ ok: true, isUpdateCommitted: true });
  const decisions = ["a", "b"].map((documentId) => ({ documentId, decision: "save" }));
  expect(told).toEqual(["install-update", "cancel", "install-update", decisions, "arm", "commit", "release"]);
});

test("if the executor can't start, the decks stay open, also if only the next run can restore them", async () => {
  const { gate, told } = scripted([], [], { arm: new Error("no such file"), cancel: new Error("busy") });
  await gate.drivePptxLifecycle("install-update");
  await expect(gate.cancelPrepared()).rejects.toThrow("busy");
  await gate.drivePptxLifecycle("install-update");
  expect(await gate.shutDown(UPDATE)).toMatchObject({ ok: false, isResumable: true });
  expect(told).toEqual(["install-update", "cancel", "cancel", "install-update", "arm", "cancel"]);
});
