import { type SpawnOptionsWithoutStdio, spawn } from "node:child_process";
import { once } from "node:events";
import { text } from "node:stream/consumers";
import { withDeadline } from "../../../shared/index.ts";

export interface Ending {
  readonly exitCode: number | null;
  readonly signal: NodeJS.Signals | null;
  readonly stdout: string;
  readonly stderr: string;
}

/** Runs a program until its streams have closed. Throws if it can't be started. It is killed after the time limit. */
export function runToEnd(
  program: string,
  args: readonly string[],
  { input, timeoutMs, ...options }: SpawnOptionsWithoutStdio & { readonly input?: string; readonly timeoutMs: number },
): Promise<Ending | "timed-out"> {
  const child = spawn(program, args, { ...options, windowsHide: true });
  // A program may exit without reading its input. Its exit code then tells the reason.
  child.stdin.on("error", () => {}).end(input);
  const ending = Promise.all([text(child.stdout), text(child.stderr), once(child, "close")]).then(
    ([stdout, stderr]) => ({ exitCode: child.exitCode, signal: child.signalCode, stdout, stderr }),
  );
  return withDeadline<Ending | "timed-out">(ending, timeoutMs, () => {
    child.kill("SIGKILL");
    return "timed-out";
  });
}
