// Installs the locked dependencies when they are missing or the lock file has changed since.
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, statSync, utimes, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { ROOT, run } from "./run.mjs";

const stamp = join(ROOT, "node_modules", ".installed-lock");
const installer = join(ROOT, ".installing");
/** The installer touches its file each second. One that has been still for this long was interrupted. */
const STILL_MS = 15_000;

const locked = () =>
  createHash("sha256")
    .update(readFileSync(join(ROOT, "package-lock.json")))
    .digest("hex");
const isInstalled = () => existsSync(stamp) && readFileSync(stamp, "utf8") === locked();

/** Two installations at once would take each other's files away. */
function claim() {
  try {
    writeFileSync(installer, `${process.pid}`, { flag: "wx" });
    return true;
  } catch {
    return false;
  }
}

/** The process id alone doesn't tell: after an interrupted installation it may be given to a stranger. */
function isAtWork() {
  try {
    if (Date.now() - statSync(installer).mtimeMs > STILL_MS) return false;
    process.kill(Number(readFileSync(installer, "utf8")) || process.pid, 0);
    return true;
  } catch {
    return false;
  }
}

for (let isWaiting = false; !isInstalled(); ) {
  if (!claim()) {
    if (!isAtWork()) rmSync(installer, { force: true });
    else if (!isWaiting) console.log("Another start is installing what the program needs. Waiting for it...");
    isWaiting = true;
    await pause(500);
    continue;
  }
  process.once("exit", () => rmSync(installer, { force: true }));
  const beat = setInterval(() => utimes(installer, new Date(), new Date(), () => {}), 1000);
  const version = locked();
  await run("npm ci --include=dev --ignore-scripts");
  clearInterval(beat);
  // Checkouts may share the old file by a hard link, so it isn't written over. Windows may refuse to rename a new one.
  rmSync(stamp, { force: true });
  writeFileSync(stamp, version);
  rmSync(installer, { force: true });
}
