import { expect, test, vi } from "vitest";
import { reportBatch } from "./analytics.ts";
import { compareVersions } from "./build-version.ts";
import { watchExposure } from "./exposure.ts";
import { redactDiagnosticText } from "./route-errors.ts";

test.each([
  ["at https://li:pw@host.example/a/b?code=7#x now", "at https://[REDACTED]@host.example/a/b now"],
  ["https://host.example/@li?x=a@b", "https://host.example/@li"],
  ["password=hunter2; next", "password=[REDACTED]; next"],
  ["Authorization: Bearer abc def\nAccept: */*", "Authorization: [REDACTED]\nAccept: */*"],
  ['{"Set-Cookie": "qv_sid=1; Secure", "n": 1}', '{"Set-Cookie": [REDACTED], "n": 1}'],
  ["sent Basic bGk6cHc=, twice", "sent Basic [REDACTED], twice"],
  [
    "{accessToken: 'a b', client_secret=c&session-id=d}",
    "{accessToken: [REDACTED], client_secret=[REDACTED]&session-id=[REDACTED]}",
  ],
  ["key sk-12345678_x and task-12345678", "key [REDACTED] and task-12345678"],
])("a log gets %j without its secrets", (text, logged) => {
  expect(redactDiagnosticText(text, 200)).toBe(logged);
});

test("a key is also masked if the text ends within it", () => {
  expect(redactDiagnosticText("sk-1234567890", 8)).toBe("[REDACTE");
});

test.each([
  ["v1.2", "1.2.0", 0],
  ["1.10.0", "1.9.9", 1],
  ["1.2.0-beta", "1.2.0", 0],
  ["2", "10", -1],
])("version %s against %s", (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
});

test.each([
  { rejected: [0, 2], sent: ["abc", "b"] },
  { rejected: [0, 1, 2], sent: ["abc"] },
  { rejected: [], sent: ["abc"] },
])("a batch refused for $rejected is sent as $sent", async ({ rejected, sent }) => {
  const posted: string[] = [];
  const details = rejected.map((index) => ({ path: ["events", index] }));
  await reportBatch([..."abc"], async (events) =>
    Response.json({ details }, { status: posted.push(events.join("")) === 1 ? 400 : 200 }),
  );
  expect(posted).toEqual(sent);
});

test("a card counts as seen after it has stayed visible, and reports this once", () => {
  vi.useFakeTimers();
  let report = (_: readonly { readonly isIntersecting: boolean }[]) => {};
  const disconnect = vi.fn();
  class Observer {
    readonly observe = () => {};
    readonly disconnect = disconnect;
    constructor(hear: typeof report) {
      report = hear;
    }
  }
  vi.stubGlobal("IntersectionObserver", Observer);
  const onExposed = vi.fn();
  const show = (isIntersecting: boolean, ms: number) => {
    report([{ isIntersecting }]);
    vi.advanceTimersByTime(ms);
  };
  watchExposure({} as Element, onExposed);
  show(true, 400);
  show(false, 1000);
  expect(onExposed).not.toHaveBeenCalled();
  show(true, 500);
  expect([onExposed.mock.calls.length, disconnect.mock.calls.length]).toEqual([1, 1]);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
