/**
 * Creates folders and child processes for the duration of a test. `index.ts` doesn't export this, since benchmarks
 * don't load Vitest.
 */
import { fork } from "node:child_process";
import { on, once } from "node:events";
import { mkdtempSync, realpathSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";

export function scratchFolder(): string {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), "quorvel-test-")));
  // On Windows, a virus scanner may still have files in the folder open.
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 20 }));
  return folder;
}

interface ScratchProcess {
  send(message: string): void;
  /** Resolves with the next message of the process. Rejects if the process ends first. */
  receive(): Promise<unknown>;
  /** Kills the process, so that it can't clean up. */
  kill(): Promise<void>;
}

export function scratchProcess(script: URL, ...args: string[]): ScratchProcess {
  const child = fork(script, args, { execArgv: ["--import", "tsx"] });
  const messages = on(child, "message");
  const closed = once(child, "close");
  const kill = async () => {
    child.kill("SIGKILL");
    await closed;
  };
  onTestFinished(kill);
  return {
    send: (message) => void child.send(message),
    async receive() {
      const ended = closed.then(([code]) => Promise.reject(new Error(`${script} ended with ${code}`)));
      return (await Promise.race([messages.next(), ended])).value[0];
    },
    kill,
  };
}
