import { expect, test } from "vitest";
import { CommittedShutdownError } from "../../../base/index.ts";
import { XlsxQuitLifecycle } from "./quit-lifecycle.ts";

/** `failures` are the results of the host's stops, in turn. */
function rig(...failures: (Error | undefined)[]) {
  const told: string[] = [];
  const tell = (what: string) => () => void told.push(what);
  const quit = new XlsxQuitLifecycle(
    {
      async stop() {
        told.push("stop");
        const failure = failures.shift();
        if (failure) throw failure;
      },
      pauseForQuit: tell("pause"),
      resumeAfterQuitCancellation: tell("resume"),
    },
    { beginQuiesce: tell("quiesce"), cancelQuiesce: tell("reopen"), commitQuiesce: tell("close") },
  );
  return { quit, told };
}

test("if people cancel a quit, all workbooks stay open, and the next quit asks again", async () => {
  const { quit, told } = rig(new Error("Xlsx window close was cancelled"));
  quit.beginQuiesce();
  await expect(quit.stop()).rejects.toThrow("cancelled");
  await Promise.all([quit.stop(), quit.stop()]);
  const attempt = ["pause", "quiesce", "stop"];
  expect(told).toEqual([...attempt, "reopen", "resume", ...attempt, "close"]);
  await quit.stop();
  expect(told).toHaveLength(9);
});

test("after the point of no return, a quit can only be repeated", async () => {
  const { quit, told } = rig(new CommittedShutdownError(new Error("stuck")));
  await expect(quit.stop()).rejects.toThrow("stuck");
  expect(quit.cleanupPending).toBe(true);
  expect(() => quit.cancelQuiesce()).toThrow("cannot be cancelled");
  await quit.stop();
  expect(told).toEqual(["pause", "quiesce", "stop", "stop", "close"]);
});
