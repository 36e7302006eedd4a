/**
 * Runs with each test file. The workbook pages of all files share a browser, in which a failed test may leave anything,
 * such as a page that hangs. The next file gets a new one then.
 */
import { afterAll, afterEach } from "vitest";

let hasFailed = false;

afterEach(({ task }) => {
  hasFailed ||= task.result?.state === "fail";
});

afterAll(async () => {
  if (hasFailed) await (await import("../../renderer/workbook/testing/page.ts")).closeBrowser();
});
