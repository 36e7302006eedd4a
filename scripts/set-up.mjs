// Installs the locked dependencies when they are missing or the lock file has changed since.
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { ROOT, run } from "./run.mjs";

const stamp = join(ROOT, "node_modules", ".installed-lock");
const installer = join(ROOT, ".installing");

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

function isAtWork() {
  try {
    process.kill(Number(readFileSync(installer, "utf8")) || process.pid, 0);
    return true;
  } catch {
    return false;
  }
}

while (!isInstalled()) {
  if (!claim()) {
    if (!isAtWork()) rmSync(installer, { force: true });
    await pause(500);
    continue;
  }
  process.once("exit", () => rmSync(installer, { force: true }));
  const version = locked();
  run("npm ci --include=dev --ignore-scripts");
  writeFileSync(stamp, version);
  rmSync(installer, { force: true });
}
