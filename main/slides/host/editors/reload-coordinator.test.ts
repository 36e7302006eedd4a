import { expect, test, vi } from "vitest";
import { deferred } from "../../../../shared/index.ts";
import { PptxReloadCancelledError, PptxReloadCoordinator } from "./reload-coordinator.ts";

const settle = () => new Promise(setImmediate);

test("a rebuild waits until nothing delays its view or all views, and a second request joins it", async () => {
  const reloads = new PptxReloadCoordinator<string>();
  const rebuild = vi.fn(async () => "rebuilt");
  const [releaseView, releaseAll] = [reloads.hold(7), reloads.hold()];
  reloads.hold(8);
  const first = reloads.restore(7, rebuild);
  expect(reloads.restore(7, rebuild)).toBe(first);
  releaseView();
  await settle();
  expect(rebuild).not.toHaveBeenCalled();
  releaseAll();
  expect(await first).toBe("rebuilt");
  expect(rebuild).toHaveBeenCalledOnce();
});

test("a discard cancels a queued rebuild and leaves a running one, which blocking work waits for", async () => {
  const reloads = new PptxReloadCoordinator();
  const running = deferred();
  const started = reloads.restore(1, () => running.promise);
  reloads.hold(2);
  const queued = reloads.restore(2, async () => {});
  reloads.discard(1);
  reloads.discard(2);
  await expect(queued).rejects.toBeInstanceOf(PptxReloadCancelledError);

  const save = vi.fn(() => Promise.reject(new Error("disk full")));
  const blocking = reloads.runBlocking(1, save);
  await settle();
  expect(save).not.toHaveBeenCalled();
  running.resolve();
  await started;
  await expect(blocking).rejects.toThrow("disk full");
  await reloads.restore(1, async () => {});
});
