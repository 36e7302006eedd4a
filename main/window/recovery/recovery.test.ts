import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { PageEvents } from "@quorvel/desktop";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { Emitter } from "../../../packages/desktop/base/events.ts";
import { deferred } from "../../../shared/index.ts";
import { describeInstallation } from "../../base/index.ts";
import { type CoordinatorOptions, DesktopRecoveryCoordinator } from "./coordinator.ts";
import { HANDSHAKE_TIMEOUT_MS, RendererRecoveryMonitor } from "./monitor.ts";
import { PageConnection, RETURN_MS } from "./page-connection.ts";
import { RecoveryPage } from "./recovery-page.ts";

const WHOLE_HANDSHAKE = { clientVersion: "1.0", mainContentReady: true, socketState: "connected" } as const;

function coordinate(options: Partial<CoordinatorOptions> = {}) {
  const told: string[] = [];
  let ids = 0;
  const coordinator = new DesktopRecoveryCoordinator({
    launchId: "launch",
    buildVersion: "1",
    newId: () => `id${++ids}`,
    emitEvent: ({ causeCode, desktopRecoveryId = "-", terminal }) =>
      told.push(`${causeCode} ${desktopRecoveryId}${terminal ? " terminal" : ""}`),
    onTerminal: (reason) => told.push(`page for ${reason}`),
    onRendererRecoveryTerminal: (trigger) => told.push(`ended by ${trigger}`),
    ...options,
  });
  return { coordinator, told };
}

describe("the coordinator", () => {
  it("only ends the recovery of a crash after the complete handshake of the latest page", () => {
    const { coordinator, told } = coordinate();
    coordinator.onRendererGone("crashed", 1);
    coordinator.onHandshake(1, { clientVersion: "1.0", mainContentReady: true });
    coordinator.onRendererGone("crashed");
    expect(coordinator.onHandshake(1, WHOLE_HANDSHAKE)).toEqual({ accepted: false, complete: false });
    expect(coordinator.onHandshake(2, { socketState: "connected" })).toEqual({ accepted: true, complete: false });
    coordinator.onHandshake(2, { clientVersion: "1.0", socketState: "" });
    expect(coordinator.getSnapshot()).toMatchObject({ phase: "RENDERER_RECOVERING", attempt: 2 });
    expect(coordinator.onHandshake(2, { mainContentReady: true }).complete).toBe(true);
    expect(coordinator.onHandshake(2, {}).complete).toBe(true);
    expect(told).toEqual([
      "RENDERER_GONE id1",
      "RENDERER_GONE id1",
      "HANDSHAKE_COMPLETE id1",
      "RECOVERY_COMPLETE id1 terminal",
      "ended by handshake",
    ]);
  });

  it("ignores repeated and late reports of sleep", () => {
    const { coordinator, told } = coordinate();
    expect(coordinator.onResume()).toBeNull();
    coordinator.onSuspend();
    coordinator.onSuspend();
    coordinator.onRendererGone("killed");
    expect([coordinator.onResume(), coordinator.onSuspend(), coordinator.onResume()]).toEqual([
      "id1",
      undefined,
      "id1",
    ]);
    coordinator.markWebResumeSent();
    expect(coordinator.getSnapshot()).toMatchObject({ rendererGeneration: 1, attempt: 1, webResumeDelivery: "sent" });
    coordinator.onHandshake(1, WHOLE_HANDSHAKE);
    expect(["id0", "id1"].map((id) => coordinator.onWebResumeAck(id, "deferred"))).toEqual([false, true]);
    expect(coordinator.getSnapshot()).toMatchObject({ phase: "RUNNING", webResumeDelivery: "deferred" });
    expect(told.slice(0, 3)).toEqual(["OS_SUSPEND -", "RENDERER_GONE -", "OS_RESUME id1"]);
  });

  it("waits for the person once it has given up, whatever the backend does meanwhile", () => {
    const { coordinator, told } = coordinate();
    expect(coordinator.onManualRendererRetry()).toBe(false);
    coordinator.onLoadFailure(-102, "ERR_CONNECTION_REFUSED");
    coordinator.onRecoveryBudgetExhausted("initial-load");
    coordinator.onRecoveryBudgetExhausted("renderer-crash");
    coordinator.onRendererGone("crashed");
    expect(coordinator.onHandshake(1, WHOLE_HANDSHAKE).accepted).toBe(false);
    coordinator.beginBackendRecovery("watchdog");
    coordinator.onBackendRecoveryOutcome("budget-exhausted", null);
    expect(coordinator.getSnapshot()).toMatchObject({
      terminal: true,
      desktopRecoveryId: "id1",
      rendererGeneration: 1,
    });
    expect(coordinator.onManualRendererRetry()).toBe(true);
    expect(coordinator.getSnapshot()).toMatchObject({
      phase: "RENDERER_RECOVERING",
      attempt: 1,
      rendererGeneration: 2,
    });
    expect(told).toEqual([
      "LOAD_FAILURE id1",
      "ACTION_REQUIRED id1 terminal",
      "page for RECOVERY_BUDGET_EXHAUSTED",
      "ended by action-required",
      "BACKEND_RECOVERY_REQUESTED id2",
      "BACKEND_RECOVERY_BUDGET_EXHAUSTED id2 terminal",
      "MANUAL_RETRY id3",
    ]);
  });

  it("isn't stopped by observers that fail", () => {
    const fail = () => expect.unreachable("observer");
    const { coordinator, told } = coordinate({ emitEvent: fail, onTerminal: fail });
    coordinator.markActionRequired("X");
    expect([coordinator.getSnapshot().phase, ...told]).toEqual(["ACTION_REQUIRED", "ended by action-required"]);
  });
});

describe("the monitor", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  function watchCrashedPage(probe: () => Promise<boolean>, reloads = 0) {
    const { coordinator, told } = coordinate();
    const events = new Emitter<PageEvents>();
    let left = reloads;
    const monitor = new RendererRecoveryMonitor({
      coordinator,
      reloadForRecovery: () => left-- > 0,
      resetRecoveryBudget: () => told.push("budget reset"),
    });
    monitor.attach({ on: events.on.bind(events), evaluate: probe, isDestroyed: false });
    coordinator.onRendererGone("crashed");
    told.length = 0;
    const loadAndWait = (ms = HANDSHAKE_TIMEOUT_MS) => {
      events.emit("load-finished");
      return vi.advanceTimersByTimeAsync(ms);
    };
    return { told, events, loadAndWait };
  }

  it("accepts a page with content even if it doesn't answer, counting from its last load", async () => {
    const { told, loadAndWait } = watchCrashedPage(async () => true);
    await loadAndWait(HANDSHAKE_TIMEOUT_MS - 1);
    await loadAndWait(HANDSHAKE_TIMEOUT_MS - 1);
    expect(told).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(told.slice(-2)).toEqual(["ended by handshake-timeout", "budget reset"]);
  });

  it("reloads a blank page until the budget is spent, and then leaves the recovery page alone", async () => {
    const { told, loadAndWait } = watchCrashedPage(async () => false, 1);
    for (let loads = 0; loads < 3; loads++) await loadAndWait();
    expect(told.slice(0, 3)).toEqual(["BLANK_SCREEN id1", "BLANK_SCREEN id1", "ACTION_REQUIRED id1 terminal"]);
    expect(told).toHaveLength(5);
  });

  it.each(["fails", "is overtaken by a crash"])("ignores a probe that %s", async (fate) => {
    const probe = deferred<boolean>();
    const { told, events, loadAndWait } = watchCrashedPage(() => probe.promise);
    await loadAndWait();
    if (fate === "fails") probe.reject(new Error("navigating"));
    else events.emit("renderer-gone", { reason: "crashed", exitCode: 1 });
    probe.resolve(false);
    await vi.runAllTimersAsync();
    expect(told).toEqual([]);
  });
});

describe("after a restart of the services", () => {
  const WHOLE = { clientVersion: "1.0", mainContentReady: true } as const;
  const [connected, disconnected, refused, connecting] = (
    ["connected", "disconnected", "connect-error", "connecting"] as const
  ).map((socketState) => ({ ...WHOLE, socketState }));

  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it.each([
    ["stays when it is connected again", "returned", [connected], [disconnected, refused, connected]],
    ["is reloaded if it hadn't started", "lost", [connecting, refused], [refused]],
    ["is reloaded if it can't connect", "lost", [connected], [disconnected, refused]],
    ["is reloaded if it hasn't noticed the restart", "lost", [connected], []],
    ["is reloaded if it has lost its content", "lost", [connected], [disconnected, connecting]],
    [
      "is reloaded if a part of it wasn't loaded",
      "lost",
      [connected],
      [disconnected, { ...disconnected, mainContentReady: undefined }, { ...connected, mainContentReady: undefined }],
    ],
  ])("a page %s", async (_, fate, before, meanwhile) => {
    const connection = new PageConnection();
    for (const report of before) connection.onReport(report ?? {});
    const awaitPage = connection.beginOutage();
    const found = awaitPage();
    for (const report of meanwhile) connection.onReport(report ?? {});
    await vi.advanceTimersByTimeAsync(RETURN_MS);
    expect(await found).toBe(fate);
  });

  it("if the services have ended again, the page waits for the next restart", async () => {
    const connection = new PageConnection();
    connection.onReport({ ...WHOLE, socketState: "connected" });
    const found = connection.beginOutage()();
    const foundNext = connection.beginOutage()();
    connection.onReport({ ...WHOLE, socketState: "connected" });
    expect([await found, await foundNext]).toEqual(["overtaken", "returned"]);
  });
});

it("a failed action of the recovery page can be repeated", async () => {
  const folder = mkdtempSync(join(tmpdir(), "recovery-"));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  const logs = join(folder, "logs");
  writeFileSync(logs, "in the way");
  vi.stubEnv("QUORVEL_LOG_DIR", logs);
  const reload = vi.fn(() => true).mockReturnValueOnce(false);
  const handlers = new RecoveryPage({
    launchId: "launch",
    buildVersion: "1",
    emitEvent() {},
    restartApp() {},
    app: { system: { showItemInFolder: async () => ({ ok: true }) } },
    installation: { ...describeInstallation(), root: folder },
    mainWindow: { getMainWindow: () => undefined, manualReloadFromRecoveryPage: reload },
  }).createRecoveryActionHandlers(coordinate().coordinator);

  const codes = async () => {
    const results = [await handlers["recovery.retryRenderer"]?.(), await handlers["recovery.exportDiagnostics"]?.()];
    return results.map((result) => result?.ok || result?.code);
  };
  expect(await codes()).toEqual(["NO_FRONTEND_URL", "WRITE_FAILED"]);
  rmSync(logs);
  expect(await codes()).toEqual([true, true]);
  expect(await codes()).toEqual(["ALREADY_USED", "ALREADY_USED"]);
  const reports = readdirSync(logs).filter((name) => /^recovery-diagnostics-[\d-]{10}T\d{9}Z\.txt$/.test(name));
  expect(reports.map((name) => JSON.parse(readFileSync(join(logs, name), "utf8")).recovery.launchId)).toEqual([
    "launch",
  ]);
});
