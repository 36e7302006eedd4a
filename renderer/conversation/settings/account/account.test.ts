import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deregisterAccount } from "./deregistration.ts";
import { MAX_FAILURES, MAX_POLLS, POLL_MS, pollMemoryUpdate } from "./memory/updating.ts";

afterEach(() => void vi.unstubAllGlobals());

test.each([
  [200, { success: true }, undefined],
  [200, { success: false }, "云端取消失败,请重试"],
  [200, null, "云端取消失败,请重试"],
  [409, { success: true, message: "还有未结清的账单" }, "还有未结清的账单"],
  [0, null, "网络异常,请重试"],
])("a deregistration with the answer %i %j shows “%s”", async (status, body, problem) => {
  const reload = vi.fn();
  vi.stubGlobal("location", { reload });
  vi.stubGlobal("fetch", async () => {
    if (status === 0) throw new TypeError("offline");
    return Response.json(body, { status });
  });
  expect(await deregisterAccount()).toBe(problem);
  expect(reload).toHaveBeenCalledTimes(problem ? 0 : 1);
});

const polled = (statuses: (at: number) => string | undefined) => {
  const network = vi.fn(async () => {
    const status = statuses(network.mock.calls.length);
    if (!status) throw new TypeError("offline");
    return Response.json({ status });
  });
  vi.stubGlobal("fetch", network);
  return network;
};

beforeEach(() => {
  vi.useFakeTimers();
  return () => void vi.useRealTimers();
});

test("an update of the memory is followed until its end, despite a few failures", async () => {
  // Each "updating" resets the count of failures.
  const network = polled((at) => (at > 8 ? "idle" : at % MAX_FAILURES === 0 ? "updating" : undefined));
  const onDone = vi.fn();
  pollMemoryUpdate(onDone);
  expect(network).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(8 * POLL_MS);
  expect(onDone).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(5 * POLL_MS);
  expect(onDone).toHaveBeenCalledTimes(1);
  expect(network).toHaveBeenCalledTimes(9);
});

test.each([
  ["updating", MAX_POLLS],
  [undefined, MAX_FAILURES],
])("a memory that always answers %s is asked %i times", async (status, times) => {
  const network = polled(() => status);
  const onDone = vi.fn();
  pollMemoryUpdate(onDone);
  await vi.advanceTimersByTimeAsync((times + 5) * POLL_MS);
  expect(network).toHaveBeenCalledTimes(times);
  expect(onDone).not.toHaveBeenCalled();
});

test("a cancelled poll hears no answer", async () => {
  const network = polled(() => "idle");
  const onDone = vi.fn();
  const cancel = pollMemoryUpdate(onDone);
  vi.advanceTimersByTime(POLL_MS);
  cancel();
  await vi.advanceTimersByTimeAsync(5 * POLL_MS);
  expect(network).toHaveBeenCalledTimes(1);
  expect(onDone).not.toHaveBeenCalled();
});
