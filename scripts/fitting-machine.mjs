// Ends a first start, or one after an update, at once if it would only fail after minutes of downloads.
// This has to come first, since an old Node can't run the others.
import "./fitting-node.cjs";
import { mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { installedBrowsers } from "../packages/desktop/browser/installed-browsers.mjs";
import { isBuilt } from "./build/folder.mjs";
import { fail, ROOT, trueName } from "./run.mjs";

export const NO_BROWSER = `没有找到 Chrome、Edge 或 Chromium 浏览器，Lumaro 需要其中一个。
请安装 Chrome（https://www.google.cn/chrome/）或 Edge（https://www.microsoft.com/edge），然后重新启动。
如果已经安装，请把环境变量 QUORVEL_BROWSER 设为它的程序文件的路径。`;

/** `ensure-machine.ts` installs one for root. */
const mayInstallBrowser = process.platform === "linux" && process.getuid?.() === 0;

/**
 * Whether the disk can store links, which npm makes for the project's own packages. Memory sticks and many external
 * disks can't.
 */
function hasLinks() {
  let folder;
  try {
    folder = mkdtempSync(join(ROOT, ".trial-"));
  } catch {
    // Nothing can be written at all, and the installation says why.
    return true;
  }
  try {
    symlinkSync(folder, join(folder, "link"), "junction");
    return true;
  } catch {
    return false;
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

if (!isBuilt()) {
  // The bundler takes what follows these characters for the query or the fragment of an address.
  if (/[#?]/.test(ROOT))
    fail(`Lumaro 所在文件夹的路径中不能有“#”或“?”：${ROOT}\n请给文件夹改名，或把 Lumaro 移到别处，然后重新启动。`);
  // Windows refuses the links there that npm makes for the project's own packages.
  if (trueName(ROOT).startsWith("\\\\"))
    fail(`Lumaro 不能放在网络文件夹中：${ROOT}\n请把它移到这台电脑自己的磁盘上，例如 C:\\Lumaro，然后重新启动。`);
  if (!hasLinks())
    fail(`Lumaro 不能放在 U 盘或 exFAT 格式的移动硬盘上：${ROOT}\n请把它移到这台电脑自己的磁盘上，然后重新启动。`);
  if (!mayInstallBrowser && installedBrowsers().length === 0) fail(NO_BROWSER);
}
