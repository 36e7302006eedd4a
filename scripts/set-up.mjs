// Installs the locked dependencies when they are missing or the lock file has changed since, and patches them.
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, statSync, utimes, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { requireFittingNode } from "./fitting-node.cjs";
import { patchPackages } from "./patches.mjs";
import { ROOT, runNpm } from "./run.mjs";

requireFittingNode();

const stamp = join(ROOT, "node_modules", ".installed-lock");
const installer = join(ROOT, ".installing");
/**
 * How long the installer's file may stay unchanged before the installation counts as interrupted. The installer updates
 * it every second.
 */
const STILL_MS = 15_000;

const readLock = () => readFileSync(join(ROOT, "package-lock.json"), "utf8");
const versionOf = (/** @type {string} */ lock) => createHash("sha256").update(lock).digest("hex");

/**
 * Whether each tool has its binary for this computer. npm omits a binary without an error if it considers Node's
 * version unsuitable, or if a download fails. If several binaries are suitable, such as those for two C libraries, one
 * is enough.
 * @param {string} lock
 */
function isWhole(lock) {
  /** @type {Record<string, { os?: string[], cpu?: string[], optionalDependencies?: object } | undefined>} */
  const packages = JSON.parse(lock).packages ?? {};
  const pathOf = (/** @type {string} */ name) => `node_modules/${name}`;
  return Object.values(packages).every((owner) => {
    const binaries = Object.keys(owner?.optionalDependencies ?? {}).filter((name) => {
      const { os, cpu } = packages[pathOf(name)] ?? {};
      return os?.includes(process.platform) && (cpu?.includes(process.arch) ?? true);
    });
    return binaries.length === 0 || binaries.some((name) => existsSync(join(ROOT, pathOf(name))));
  });
}

function isInstalled() {
  const lock = readLock();
  return existsSync(stamp) && readFileSync(stamp, "utf8") === versionOf(lock) && isWhole(lock);
}

/** Reserves the installation for this process, since two simultaneous installations would delete each other's files. */
function claim() {
  try {
    writeFileSync(installer, `${process.pid}`, { flag: "wx" });
    return true;
  } catch {
    return false;
  }
}

/**
 * Whether another installation is running. The process id isn't enough for that: after an interrupted installation,
 * another program may have it.
 */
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
    else if (!isWaiting) console.log("另一次启动正在安装所需的组件，请稍候……");
    isWaiting = true;
    await pause(500);
    continue;
  }
  process.once("exit", () => rmSync(installer, { force: true }));
  const beat = setInterval(() => utimes(installer, new Date(), new Date(), () => {}), 1000);
  const lock = readLock();
  console.log("正在下载并安装 Lumaro 所需的组件，需要几分钟。");
  const isDone = await runNpm("ci", "--include=dev", "--ignore-scripts");
  clearInterval(beat);
  if (!isDone || !isWhole(lock)) {
    console.error("有些组件没有安装成功。请检查网络后重新启动。");
    process.exit(1);
  }
  // The old file is deleted first and not overwritten, since other checkouts may share it by a hard link. Windows may
  // refuse to rename a new one.
  rmSync(stamp, { force: true });
  writeFileSync(stamp, versionOf(lock));
  rmSync(installer, { force: true });
}

await patchPackages();
