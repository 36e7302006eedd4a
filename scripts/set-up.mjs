// Installs the locked dependencies when they are missing or the lock file has changed since, and patches them.
// This has to come first, since an old Node can't run the others.
import "./fitting-node.cjs";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { findDownloadObstacle, runNpm } from "./npm.mjs";
import { doOnce } from "./one-at-a-time.mjs";
import { patchPackages } from "./patches.mjs";
import { fail, ROOT, requireSpace } from "./run.mjs";

const stamp = join(ROOT, "node_modules", ".installed-lock");

/** The size of the dependencies with npm's copies of them, and that of an update, which replaces earlier ones. */
const NEEDED_MB = { first: 1200, update: 100 };
const BRIEFLY = ["--prefer-offline", "--fetch-retries=1", "--fetch-retry-mintimeout=1000", "--fetch-timeout=20000"];
/**
 * npm's options after an obstacle. Its copies of an earlier installation may be enough. If not, it would try for minutes.
 * If a proxy refuses connections, it would even try for ever as soon as a request has to wait for another one.
 */
const HASTE = {
  network: BRIEFLY,
  refusal: [...BRIEFLY, "--maxsockets=1000"],
  certificate: ["--offline"],
  server: ["--offline"],
  login: ["--offline"],
};
const OBSTACLES = {
  network: `连接不上下载组件的服务器。请检查网络和代理，然后重新启动。
如果公司要求通过代理上网，请先运行：npm config set proxy http://代理的地址:端口
如果以前设置的代理已经不用，请先运行：npm config delete proxy https-proxy`,
  certificate: `公司的安全网关会检查加密连接，而 Node.js ${process.versions.node} 不认识它的证书，所以无法下载组件。
请安装 Node.js 24 的最新版（https://nodejs.org），然后重新启动。如果仍然不行，请管理员把网关的根证书安装到这台电脑的系统中。`,
  server: `下载组件的服务器的证书无效或已过期，所以无法下载。请先检查这台电脑的日期和时间。
如果日期正确，多半是 npm 中设置的下载服务器已经停用。请运行 npm config delete registry，然后重新启动。`,
  login: `公司的代理要求登录，所以无法下载组件。请先运行：npm config set proxy http://用户名:密码@代理的地址:端口
然后重新启动。如果仍然不行，请管理员允许这台电脑下载组件。`,
  refusal: `下载组件的请求被拒绝了，可能是公司的网络不允许，也可能是服务器暂时有问题。
请稍后重新启动，或请管理员允许这台电脑下载 npm 的组件。`,
};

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
  const obstacle = await findDownloadObstacle();
  const isDone = await runNpm("ci", "--include=dev", "--ignore-scripts", ...(obstacle ? HASTE[obstacle] : []));
  if (!isDone || !isWhole(lock)) {
    requireSpace(NEEDED_MB.update);
    fail(obstacle ? OBSTACLES[obstacle] : "有些组件没有安装成功。请检查网络，然后重新启动。");
  }
  // The old file is deleted first and not overwritten, since other checkouts may share it by a hard link. Windows may
  // refuse to rename a new one.
  rmSync(stamp, { force: true });
  writeFileSync(stamp, versionOf(lock));
});

await patchPackages();
