import { expect, test } from "vitest";
import { retryWhileHeld, retryWhileHeldSync } from "./held-files.ts";

/** Fails this many times, like renaming a file that another program has open. */
function heldFor(times: number, code = "EPERM") {
  let calls = 0;
  return () => {
    if (++calls <= times) throw Object.assign(new Error(code), { code });
    return calls;
  };
}

test("on Windows, an operation on a file is repeated as long as other programs have it open", async () => {
  const work = heldFor(3);
  expect(await retryWhileHeld(async () => work(), "win32")).toBe(4);
  expect(retryWhileHeldSync(heldFor(2, "EBUSY"), "win32")).toBe(3);
});

test("if a program keeps a file open, the operation fails in the end", async () => {
  const work = heldFor(Number.POSITIVE_INFINITY, "EACCES");
  await expect(retryWhileHeld(async () => work(), "win32")).rejects.toThrow("EACCES");
  expect(() => retryWhileHeldSync(work, "win32")).toThrow("EACCES");
});

test.each([
  ["darwin", "EPERM"],
  ["win32", "ENOENT"],
] as const)("on %s, %s fails at once", async (system, code) => {
  await expect(retryWhileHeld(async () => heldFor(1, code)(), system)).rejects.toThrow(code);
  expect(() => retryWhileHeldSync(heldFor(1, code), system)).toThrow(code);
});
