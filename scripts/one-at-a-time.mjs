/**
 * Lets only one start at a time install or build, since two would delete each other's files. People start the program
 * again when nothing has appeared for a while. This is plain JavaScript, like everything that runs before the
 * dependencies are installed.
 */
import { readFileSync, rmSync, statSync, utimes, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { fail, ROOT } from "./run.mjs";

/** Reserves the work for the process whose id it contains. */
const reservation = join(ROOT, ".installing");
/** How long the file may stay unchanged before the work counts as interrupted. It is updated every second. */
const STILL_MS = 15_000;
const RETRY_MS = 500;
/** How often the file may be refused before the folder counts as read-only. On Windows, a deleted file may stay a moment. */
const MAX_REFUSALS = 6;

/**
 * Does some work unless it is done. If another start is doing it, this waits for that.
 * @param {() => boolean} isDone
 * @param {() => Promise<void>} work
 */
export async function doOnce(isDone, work) {
  let isWaiting = false;
  for (let refusals = 0; !isDone(); await pause(RETRY_MS)) {
    const refusal = reserve();
    // Another start may have done it just before.
    if (!refusal) return workReserved(async () => isDone() || (await work()));
    if (refusal !== "EEXIST") {
      if (++refusals === MAX_REFUSALS) giveUp(refusal);
    } else if (!isAtWork()) rmSync(reservation, { force: true });
    else if (!isWaiting) {
      console.log("另一次启动正在准备 Lumaro，请稍候……");
      isWaiting = true;
    }
  }
}

/** @param {() => Promise<unknown>} work */
async function workReserved(work) {
  const release = () => rmSync(reservation, { force: true });
  process.once("exit", release);
  const beat = setInterval(() => utimes(reservation, new Date(), new Date(), () => {}), 1000);
  await work();
  clearInterval(beat);
  process.off("exit", release);
  release();
}

/** Returns the error code if that fails. */
function reserve() {
  try {
    writeFileSync(reservation, `${process.pid}`, { flag: "wx" });
    return undefined;
  } catch (error) {
    const { code = "UNKNOWN" } = /** @type {NodeJS.ErrnoException} */ (error);
    // On a full disk, the file is created without its content.
    if (code === "ENOSPC") rmSync(reservation, { force: true });
    return code;
  }
}

/** Whether the reservation's owner still works. Its process id isn't enough for that, since another program may have it. */
function isAtWork() {
  try {
    if (Date.now() - statSync(reservation).mtimeMs > STILL_MS) return false;
    process.kill(Number(readFileSync(reservation, "utf8")) || process.pid, 0);
    return true;
  } catch {
    return false;
  }
}

/** @param {string} refusal */
function giveUp(refusal) {
  fail(
    refusal === "ENOSPC"
      ? "磁盘已满。请腾出空间，然后重新启动。"
      : `没有权限写入 Lumaro 所在的文件夹：${ROOT}\n请把它移到您自己的文件夹中，或请管理员先启动一次，然后重新启动。`,
  );
}
