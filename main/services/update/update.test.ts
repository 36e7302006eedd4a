import { existsSync, utimesSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import {
  clearStaleUpgradeMarker,
  createUpdateTransaction,
  describeUpdateAttemptFailure,
  isReportableUpdateFailure,
  isUpgradeInProgress,
  readPendingUpdateAttempt,
  restartManagedServicesAndReload,
  waitForUpgradeComplete,
} from "../index.ts";
import { scratchSite } from "../testing/scratch-site.ts";

const FAILURE = { code: "CODE", message: "text" };

test("each abort is recorded, and the record is only removed by an armed transaction", () => {
  const onRecord = vi.fn();
  const begin = () => createUpdateTransaction({ onRecord }).begin({ reason: "why" });
  expect(begin().abort(FAILURE).state).toBe("aborted");
  expect(() => begin().commit().abort(FAILURE)).toThrow("Cannot abort: invalid state 'committed' (expected 'armed')");
  expect(() => createUpdateTransaction({ onRecord }).abort(FAILURE)).toThrow("'idle'");
  expect(() => begin().begin({ reason: "again" })).toThrow("Cannot begin: invalid state 'armed' (expected 'idle')");
  expect(onRecord.mock.calls.map(([record]) => record.reason)).toEqual(["why", "why", undefined]);
});

test("nothing is restarted as long as the installer updates its marker", async () => {
  const site = scratchSite();
  const marker = site.write(".quorvel/upgrade-in-progress.marker", "");
  const restart = { serviceChild: undefined, serviceReadyTimeoutMs: 0, publishChild: vi.fn(), reload: vi.fn() };
  await expect(restartManagedServicesAndReload({ installation: site, ...restart })).rejects.toThrow("restart deferred");

  const longAgo = new Date(Date.now() - 90_001);
  utimesSync(marker, longAgo, longAgo);
  expect(await waitForUpgradeComplete(site.root)).toBe(true);
  utimesSync(marker, new Date(), new Date());
  clearStaleUpgradeMarker(site.root);
  expect(isUpgradeInProgress(site.root)).toBe(false);
});

describe("the last attempt's record", () => {
  const FAILED = { schemaVersion: 1, expectedVersion: "1.10.0", stage: "install-failed", exitCode: "5", detail: "" };
  const INSTALL_FAILED = "安装程序未成功完成";

  test.each([
    [FAILED, "1.9.9", INSTALL_FAILED],
    [{ ...FAILED, stage: "invalid-args" }, "1.9.9", "更新组件出现异常"],
    [FAILED, "1.10", undefined],
    [{ ...FAILED, expectedVersion: "1.3.0-beta" }, "1.3.0", undefined],
    [{ ...FAILED, stage: "success" }, "1.0", undefined],
    [{ ...FAILED, stage: "elsewhere" }, "1.0", undefined],
    [{ ...FAILED, detail: undefined }, "1.0", undefined],
    ["{", "1.0", undefined],
  ])("%j on version %s is read once, and reported as %s", (content, version, text) => {
    const site = scratchSite();
    const path = site.write("last-attempt.json", content);
    const record = readPendingUpdateAttempt(site.root);
    expect(existsSync(path)).toBe(false);
    const reported = record && isReportableUpdateFailure(record, version);
    expect(reported ? describeUpdateAttemptFailure(record) : undefined).toBe(text);
  });
});
