// Runs scripts and tools. This is plain JavaScript, like everything that runs before the dependencies are installed.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync, statfsSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";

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
  const status = await statusOf(process.execPath, words);
  if (status !== 0) process.exit(status ?? 1);
}

/**
 * Runs npm. Returns whether it has succeeded.
 * @param {string[]} args
 */
export async function runNpm(...args) {
  console.log(`> npm ${args.join(" ")}`);
  return (await npmStatus(args)) === 0;
}

/** Asks for a single package. An installation would take five minutes to find out that there is no network. */
export async function npmCanDownload() {
  const quickly = ["--fetch-retry-mintimeout=1000", "--fetch-retry-maxtimeout=5000"];
  return (await npmStatus(["view", "tsx", "version", ...quickly], "ignore")) === 0;
}

/** @param {string[]} args @param {"inherit" | "ignore"} [stdio] */
function npmStatus(args, stdio) {
  const script = npmScript();
  return script ? statusOf(process.execPath, [script, ...args], stdio) : statusOf("npm", args, stdio);
}

/**
 * @param {string} program @param {string[]} args @param {"inherit" | "ignore"} [stdio]
 * @returns {Promise<number | null>}
 */
async function statusOf(program, args, stdio = "inherit") {
  const [status] = await once(spawn(program, args, { cwd: ROOT, stdio }), "exit");
  return status;
}

/** @param {string} name */
function toolPath(name) {
  const folder = join(ROOT, "node_modules", PACKAGES[/** @type {keyof typeof PACKAGES} */ (name)] ?? name);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  return join(folder, typeof bin === "string" ? bin : bin[name]);
}

/** The path of the npm that has started this process, or else of the npm that was installed with Node. */
function npmScript(env = process.env, node = process.execPath) {
  const beside = ["node_modules", "../lib/node_modules"].map((folder) =>
    join(dirname(node), folder, "npm/bin/npm-cli.js"),
  );
  return [env.npm_execpath ?? "", ...beside].find((path) => basename(path) === "npm-cli.js" && existsSync(path));
}
