import { expect, test, vi } from "vitest";
import { PptxPresentationCoordinator } from "./coordinator.ts";

test("a second show stops the first one, and a failed clean-up is repeated without stopping it again", async () => {
  const shows = new PptxPresentationCoordinator();
  const cleanup = vi.fn(async () => {}).mockRejectedValueOnce(new Error("still open"));
  const stop = vi.fn(() => void shows.end(1, "a").catch(() => {}));
  await shows.start({ owner: 1, id: "a", stop, cleanup }, async () => {});
  const second = () => shows.start({ owner: 2, id: "b", stop, cleanup }, async () => "started");
  await expect(second()).rejects.toThrow("still open");
  expect(shows.owns(1)).toBe(true);
  expect(await second()).toBe("started");
  expect([stop.mock.calls.length, shows.owns(1), shows.owns(2, "b")]).toEqual([1, false, true]);
});
