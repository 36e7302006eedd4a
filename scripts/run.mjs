// Runs scripts and tools. This is plain JavaScript, like everything that runs before the dependencies are installed.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync, realpathSync, statfsSync } from "node:fs";
import { join, resolve } from "node:path";

export const ROOT = resolve(import.meta.dirname, "..");

/** The tools whose package has another name. */
const PACKAGES = { tsc: "typescript", biome: "@biomejs/biome" };

/**
 * Ends a start that can't go on.
 * @param {string} complaint what the person can do about it
 * @returns {never}
 */
export function fail(complaint) {
  console.error(complaint);
  process.exit(1);
}

/**
 * What the system itself calls a folder. People may write its path in another case, such as "d:" for "D:", and on
 * Windows a drive letter may stand for a server.
 * @param {string} path
 */
export function trueName(path) {
  try {
    return realpathSync.native(path);
  } catch {
    // The folder is gone. Windows also can't tell this for some drives, such as those in the memory.
    return path;
  }
}

/**
 * Ends a start whose work would only fill the disk, and then fail with errors about single files.
 * @param {number} neededMb
 */
export function requireSpace(neededMb) {
  const { bavail, bsize } = statfsSync(ROOT);
  const freeMb = (bavail * bsize) / 2 ** 20;
  // Some servers don't know their free space, and tell 0.
  if (freeMb > 0 && freeMb < neededMb) fail(`磁盘空间不足，Lumaro 需要 ${neededMb} MB。请腾出空间，然后重新启动。`);
}

/**
 * Runs a script or a tool of the project in its root folder. If that fails, this process exits with an error. It
 * doesn't use a shell, since on Windows an "&" in the project's path would end the command.
 * @param {string} name
 * @param {string[]} args
 */
export async function run(name, ...args) {
  console.log(`> ${[name, ...args].join(" ")}`);
  const words = name.endsWith(".ts") ? ["--import", "tsx", name, ...args] : [toolPath(name), ...args];
  const [status] = await once(spawn(process.execPath, words, { cwd: ROOT, stdio: "inherit" }), "exit");
  if (status !== 0) process.exit(status ?? 1);
}

/** @param {string} name */
function toolPath(name) {
  const folder = join(ROOT, "node_modules", PACKAGES[/** @type {keyof typeof PACKAGES} */ (name)] ?? name);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  return join(folder, typeof bin === "string" ? bin : bin[name]);
}
