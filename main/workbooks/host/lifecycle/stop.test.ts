import type { DesktopWindow } from "@quorvel/desktop";
import { expect, test } from "vitest";
import type { SidecarSupervisor } from "../../../../xlsx-runtime/host/index.ts";
import { addTestWorkbook, createTestHost, partly } from "../testing/test-host.ts";
import { markShuttingDown, pauseForQuit, resumeAfterQuitCancellation, stop } from "./stop.ts";

/** Two workbooks, whose users answer in turn. */
function rig(...answers: boolean[]) {
  const engine = { isEnding: false };
  const host = createTestHost(
    {},
    {
      requestSheetsClose: async () => answers.shift() ?? true,
      markSheetsShuttingDown(isSo = true) {
        engine.isEnding = isSo;
      },
    },
  );
  const ends = { failures: 0, stopped: 0 };
  host.supervisor = partly<SidecarSupervisor>({
    unregisterWorkbookSession() {},
    async stop() {
      if (ends.failures-- > 0) throw new Error("The sidecar goes on");
      ends.stopped++;
    },
  });
  const inFront: number[] = [];
  for (const number of [1, 2]) {
    const focus = async () => void inFront.push(number);
    addTestWorkbook(host, { window: partly<DesktopWindow>({ destroy() {}, focus }) });
  }
  return { host, ends, engine, inFront };
}

test("if people refuse to close one workbook, all stay open, this one is shown, and the next stop asks again", async () => {
  const { host, ends, inFront } = rig(true, false, true, true);
  await expect(stop(host)).rejects.toThrow("Xlsx window close was cancelled");
  expect([host.quitPaused, [...host.hosted.values()].map(({ accessClosed }) => accessClosed)]).toEqual([
    false,
    [false, false],
  ]);
  expect(inFront).toEqual([2]);
  await Promise.all([stop(host), stop(host)]);
  expect([host.hosted.size, ends.stopped]).toEqual([0, 1]);
});

test("workbooks can be opened again if the person cancels a quit that a signal has requested", () => {
  const { host, engine } = rig();
  markShuttingDown(host);
  pauseForQuit(host);
  expect(engine.isEnding).toBe(true);
  resumeAfterQuitCancellation(host);
  expect([engine.isEnding, host.signalRequested]).toEqual([false, false]);
});

test("after all workbooks were closed, a failed stop is continued without a question", async () => {
  const { host, ends } = rig(true, true, false);
  ends.failures = 1;
  await expect(stop(host)).rejects.toMatchObject({ name: "CommittedShutdownError" });
  expect(host.quitPaused).toBe(true);
  await stop(host);
  expect(ends.stopped).toBe(1);
});
