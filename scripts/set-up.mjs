// Installs the locked dependencies when they are missing or the lock file has changed since, and patches them.
// This has to come first, since an old Node can't run the others.
import "./fitting-node.cjs";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { doOnce } from "./one-at-a-time.mjs";
import { patchPackages } from "./patches.mjs";
import { fail, npmCanDownload, ROOT, requireSpace, runNpm } from "./run.mjs";

const stamp = join(ROOT, "node_modules", ".installed-lock");

/** The size of the dependencies with npm's copies of them, and that of an update, which replaces earlier ones. */
const NEEDED_MB = { first: 1200, update: 100 };
const NO_NETWORK = "连接不上下载组件的服务器。请检查网络和代理，然后重新启动。";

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

await doOnce(isInstalled, async () => {
  const lock = readLock();
  requireSpace(existsSync(join(ROOT, "node_modules")) ? NEEDED_MB.update : NEEDED_MB.first);
  console.log("正在下载并安装 Lumaro 所需的组件，需要几分钟。");
  const canDownload = npmCanDownload().then((can) => {
    if (!can) console.error(NO_NETWORK);
    return can;
  });
  const isDone = await runNpm("ci", "--include=dev", "--ignore-scripts");
  if (!isDone || !isWhole(lock)) {
    requireSpace(NEEDED_MB.update);
    fail((await canDownload) ? "有些组件没有安装成功。请检查网络，然后重新启动。" : NO_NETWORK);
  }
  // The old file is deleted first and not overwritten, since other checkouts may share it by a hard link. Windows may
  // refuse to rename a new one.
  rmSync(stamp, { force: true });
  writeFileSync(stamp, versionOf(lock));
});

await patchPackages();
