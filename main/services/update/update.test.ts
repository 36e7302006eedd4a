import { utimesSync } from "node:fs";
import { expect, test, vi } from "vitest";
import {
  clearStaleUpgradeMarker,
  createUpdateTransaction,
  isUpgradeInProgress,
  restartManagedServicesAndReload,
  waitForUpgradeComplete,
} from "../index.ts";
import { scratchSite } from "../testing/scratch-site.ts";

const FAILURE = { code: "CODE", message: "text" };

test("every abort leaves a record, and only an armed transaction takes it", () => {
  const onRecord = vi.fn();
  const begin = () => createUpdateTransaction({ onRecord }).begin({ reason: "why" });
  expect(begin().abort(FAILURE).state).toBe("aborted");
  expect(() => begin().commit().abort(FAILURE)).toThrow("Cannot abort: invalid state 'committed' (expected 'armed')");
  expect(() => createUpdateTransaction({ onRecord }).abort(FAILURE)).toThrow("'idle'");
  expect(() => begin().begin({ reason: "again" })).toThrow("Cannot begin: invalid state 'armed' (expected 'idle')");
  expect(onRecord.mock.calls.map(([record]) => record.reason)).toEqual(["why", "why", undefined]);
});

test("nothing is restarted while the installer keeps its marker fresh", async () => {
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
