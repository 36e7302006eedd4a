import { expect, onTestFinished, test, vi } from "vitest";
import { ShutdownSequence } from "./shutdown-sequence.ts";

test("a step that doesn't end is abandoned, and the next run repeats it", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const run = vi.fn().mockReturnValueOnce(new Promise(() => {}));
  const sequence = new ShutdownSequence();
  const shutDown = () =>
    sequence.run("permit", { close: async () => {}, isCommitted: () => true }, [{ key: "pages", run }]);
  const first = expect(shutDown()).rejects.toMatchObject({
    name: "CommittedShutdownError",
    message: "Shutdown step pages did not end",
  });
  await vi.advanceTimersByTimeAsync(30_000);
  await first;
  await shutDown();
  expect(run).toHaveBeenCalledTimes(2);
});
