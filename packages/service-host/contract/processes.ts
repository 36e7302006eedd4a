/** Processes that this one hasn't started, and that are only known by their ids. */
import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";

const POLL_MS = 25;
const LISTING_TIMEOUT_MS = 10_000;

export function isPidAlive(pid: number): boolean {
  // Zero and negative numbers refer to whole groups.
  if (!Number.isInteger(pid) || pid <= 0) return false;
  try {
    return process.kill(pid, 0) && !isZombie(pid);
  } catch (error) {
    return error instanceof Error && "code" in error && error.code === "EPERM";
  }
}

/**
 * Whether a process has ended but still has its id. This is the case until its parent has read the exit code, which may
 * never happen in a container. macOS does this immediately, and Windows has no such state. If the process still has
 * other threads, its files and ports aren't closed yet.
 */
function isZombie(pid: number): boolean {
  try {
    return /^State:\s+Z[\s\S]*^Threads:\s+1$/m.test(readFileSync(`/proc/${pid}/status`, "utf8"));
  } catch {
    return false;
  }
}

/** Waits for a process to end. Returns false if the time limit has passed. */
export async function waitForPidExit(pid: number, timeoutMs: number): Promise<boolean> {
  const deadline = Date.now() + timeoutMs;
  while (isPidAlive(pid) && Date.now() < deadline) await sleep(POLL_MS);
  return !isPidAlive(pid);
}

export async function endProcess(pid: number, timeoutMs: number): Promise<void> {
  try {
    process.kill(pid, "SIGKILL");
  } catch {
    // The process has just ended.
  }
  await waitForPidExit(pid, timeoutMs);
}

/**
 * A process's command line, which distinguishes our process from another one that has got the same id. Empty if the
 * system doesn't provide it.
 */
export function commandLineOf(system: NodeJS.Platform, pid: number): string {
  if (system === "linux") {
    try {
      return readFileSync(`/proc/${pid}/cmdline`, "utf8").replaceAll("\0", " ");
    } catch {
      return "";
    }
  }
  const [program, args]: [string, string[]] =
    system === "win32"
      ? [
          "powershell.exe",
          ["-NoProfile", "-Command", `(Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine`],
        ]
      : ["ps", ["-ww", "-o", "command=", "-p", String(pid)]];
  return spawnSync(program, args, { encoding: "utf8", timeout: LISTING_TIMEOUT_MS, windowsHide: true }).stdout ?? "";
}
