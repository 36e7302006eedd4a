import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FrontendWatchdog, type FrontendWatchdogOptions, type WatchedPage } from "./frontend-watchdog.ts";

const GPU_CRASH = { type: "GPU", reason: "crashed" };
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Watches a page that returns these answers in turn, and then stops responding. */
function watch(answers: string[], options?: Partial<FrontendWatchdogOptions>) {
  const lines: string[] = [];
  const reload = vi.fn();
  const page: WatchedPage = {
    isDestroyed: false,
    evaluate: () => new Promise((resolve) => answers.length > 0 && resolve(answers.shift())),
    reload,
  };
  const getWindow = () => ({ isDestroyed: false, page });
  const watchdog = new FrontendWatchdog({ getWindow, log: (line) => lines.push(line), ...options });
  watchdog.start();
  return { watchdog, lines, reload };
}

test.each([
  [["blank", "no-root", "error", "blank"], 1],
  [["blank", "ok", "blank"], 0],
  [["blank", "blank", "blank", "blank"], 1],
])("the probes %j make %i reloads", async (answers, reloads) => {
  const { reload } = watch([...answers]);
  await pass(30 * answers.length);
  expect(reload).toHaveBeenCalledTimes(reloads);
});

test.each([
  ["stays stuck", [], {}, false, 1],
  ["answers the last probe", ["ok"], {}, false, 0],
  ["says that it is back", [], {}, true, 0],
  ["may sit in a debugger", [], { devMode: true }, false, 0],
])("a hanging page that %s", async (_, answers, options, comesBack, reloads) => {
  const { watchdog, reload } = watch(answers, { probeIntervalMs: 1e9, ...options });
  watchdog.notifyUnresponsive();
  await pass(44);
  if (comesBack) watchdog.notifyResponsive();
  await pass(6);
  expect(reload).toHaveBeenCalledTimes(reloads);
});

test("a probe that outlasts the stop reloads nothing", async () => {
  const { watchdog, reload } = watch([]);
  watchdog.notifyUnresponsive();
  await pass(46);
  watchdog.stop();
  await pass(60);
  expect([reload.mock.calls.length, vi.getTimerCount()]).toEqual([0, 0]);
});

test("two graphics crashes within five minutes lead to a reload, and the pauses between reloads increase", async () => {
  const { watchdog, reload, lines } = watch([]);
  const crash = (times: number) => Array.from({ length: times }, () => watchdog.notifyChildProcessGone(GPU_CRASH));
  crash(1);
  watchdog.notifyChildProcessGone({ type: "GPU", reason: "killed" });
  await pass(300);
  crash(1);
  expect(reload).not.toHaveBeenCalled();
  crash(9);
  await pass(30);
  crash(2);
  expect(reload).toHaveBeenCalledTimes(3);
  expect(lines.filter((line) => line.startsWith("reload "))).toEqual([
    "reload budget exhausted — suppressing reloads for 30s",
    "reload suppressed (backoff active): GPU process crashed repeatedly",
    "reload budget exhausted — suppressing reloads for 60s",
  ]);
  await pass(570);
  crash(2);
  expect(reload).toHaveBeenCalledTimes(4);
});

test.each([
  [2048, "renderer memory 2048MB above warn threshold (1536MB)"],
  [3072, "reloading renderer: renderer memory 3072MB ≥ reload threshold"],
])("%i MB of memory", async (megabytes, line) => {
  const { lines } = watch(["ok", "ok"], { getRendererMemoryKb: () => megabytes * 1024 });
  await pass(60);
  expect(lines.slice(1)).toEqual([line]);
});
