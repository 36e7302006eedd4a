import { expect, test } from "vitest";
import { readStandaloneSettings } from "./settings.ts";

test("the thread is trimmed, and a token made where none is given", () => {
  const settings = readStandaloneSettings({
    QUORVEL_XLSX_STANDALONE_THREAD_ID: " t ",
    QUORVEL_XLSX_SURFACE_NONCE: " ",
  });
  expect(settings).toEqual({ threadId: "t", processToken: expect.stringMatching(/^[\w-]{32}$/) });
});

test.each([
  [{ QUORVEL_XLSX_STANDALONE_THREAD_ID: "t".repeat(257) }, "thread id"],
  [{ QUORVEL_XLSX_STANDALONE_THREAD_ID: "a\tb" }, "thread id"],
  [{ QUORVEL_XLSX_SURFACE_NONCE: "s".repeat(31) }, "32 bytes"],
])("%j is refused", (env, problem) => {
  expect(() => readStandaloneSettings(env)).toThrow(problem);
});
