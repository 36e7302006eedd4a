/** Runs npm, which installs the dependencies. This is plain JavaScript, like everything that runs before that. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { accessSync, constants, existsSync, readdirSync } from "node:fs";
import { homedir } from "node:os";
import { basename, dirname, join } from "node:path";
import { readSystemProxy } from "../backend/network/system-proxy.mjs";
import { BUILD_FOLDER } from "./build/folder.mjs";
import { ROOT } from "./run.mjs";

const END_WITH_PARENT = join(import.meta.dirname, "end-with-parent.cjs");
/** How long a single request may take. Some firewalls never answer, and npm would wait for minutes. */
const PATIENCE_MS = 30_000;

/** What npm says about obstacles other than a failed connection. */
const COMPLAINTS = {
  certificate: /SELF_SIGNED_CERT|ISSUER_CERT|LEAF_SIGNATURE/,
  server: /CERT_HAS_EXPIRED|CERT_NOT_YET_VALID|CERT_ALTNAME_INVALID/,
  login: /code E407/,
  refusal: /code E(40[134]|5\d\d)/,
};

/**
 * Runs npm. Returns whether it has succeeded.
 * @param {string[]} args
 */
export async function runNpm(...args) {
  console.log(`> npm ${args.join(" ")}`);
  const [status] = await once(await startNpm(args, "inherit"), "exit");
  return status === 0;
}

/**
 * Asks for a single package, since an installation would take minutes to find out that it can't download any. Returns
 * the reason for that, or nothing.
 * @returns {Promise<keyof typeof COMPLAINTS | "network" | undefined>}
 */
export async function findDownloadObstacle() {
  const quickly = ["--fetch-retry-mintimeout=1000", "--fetch-retry-maxtimeout=5000"];
  const npm = await startNpm(["view", "tsx", "version", ...quickly], "pipe", PATIENCE_MS);
  let complaint = "";
  npm.stdout?.resume();
  npm.stderr?.on("data", (text) => {
    complaint += text;
  });
  const [status] = await once(npm, "close");
  if (status === 0) return undefined;
  const names = /** @type {(keyof typeof COMPLAINTS)[]} */ (Object.keys(COMPLAINTS));
  return names.find((name) => COMPLAINTS[name].test(complaint)) ?? "network";
}

/** @type {Promise<NodeJS.ProcessEnv> | undefined} */
let environment;

/**
 * Starts npm, which ends when this process does. Otherwise, it would delete the files of the next start.
 * @param {string[]} args
 * @param {"inherit" | "pipe"} stdio
 * @param {number} [timeout]
 */
async function startNpm(args, stdio, timeout) {
  environment ??= npmEnvironment();
  /** @type {import("node:child_process").SpawnOptions} */
  const options = { cwd: ROOT, stdio, env: await environment, timeout, killSignal: "SIGKILL" };
  const script = npmScript();
  return script
    ? spawn(process.execPath, ["--require", END_WITH_PARENT, script, ...args], options)
    : spawn("npm", args, options);
}

/**
 * npm doesn't read the system's settings. In many companies, only these name the proxy, and only the system knows the
 * certificate with which a gateway signs the connections that it inspects.
 */
async function npmEnvironment() {
  const { http, https, exceptions } = await readSystemProxy();
  return {
    NODE_USE_SYSTEM_CA: "1",
    ...process.env,
    // The build deletes this folder.
    ...(!hasUsableCache() && { npm_config_cache: join(BUILD_FOLDER, "npm") }),
    ...(http && { http_proxy: http }),
    ...(https && { https_proxy: https }),
    // npm knows no stars: a name stands for its subdomains, too.
    ...(exceptions.length > 0 && { no_proxy: exceptions.map((entry) => entry.replace(/^\*\./, "")).join() }),
  };
}

/**
 * Whether npm may write to its copies of packages. If it was ever run with `sudo`, some may belong to root, and npm would
 * fail.
 */
function hasUsableCache({ npm_config_cache: cache = join(homedir(), ".npm") } = process.env) {
  try {
    const copies = join(cache, "_cacache");
    const names = existsSync(copies) ? readdirSync(copies, { encoding: "utf8", recursive: true }) : [];
    for (const path of [cache, ...names.map((name) => join(copies, name))]) accessSync(path, constants.W_OK);
    return true;
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code === "ENOENT";
  }
}

/** The path of the npm that has started this process, or else of the npm that was installed with Node. */
function npmScript(env = process.env, node = process.execPath) {
  const beside = ["node_modules", "../lib/node_modules"].map((folder) =>
    join(dirname(node), folder, "npm/bin/npm-cli.js"),
  );
  return [env.npm_execpath ?? "", ...beside].find((path) => basename(path) === "npm-cli.js" && existsSync(path));
}
