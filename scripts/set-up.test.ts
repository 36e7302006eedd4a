import { type SpawnOptions, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { DesktopApp } from "@quorvel/desktop";
import { parse } from "acorn";
import { expect, onTestFinished, test, vi } from "vitest";
import { recordingTools } from "../packages/desktop/testing/recording-tools.ts";
import { misfit, processorMisfit } from "./fitting-node.cjs";

const SCRIPTS = [
  "../backend/network/system-proxy.mjs",
  "../packages/desktop/app/instance-address.mjs",
  "../packages/desktop/browser/installed-browsers.mjs",
  "build/folder.mjs",
  "end-with-parent.cjs",
  "fitting-machine.mjs",
  "fitting-node.cjs",
  "npm.mjs",
  "one-at-a-time.mjs",
  "patches.mjs",
  "prepare.mjs",
  "run.mjs",
  "set-up.mjs",
  "start.mjs",
];
const BINARY = "binary-for-this-computer";
/** A lock file with a tool that has a binary for each kind of computer. */
const LOCK = {
  packages: {
    "node_modules/tool": { optionalDependencies: { [BINARY]: "1", "binary-for-another": "1" } },
    [`node_modules/${BINARY}`]: { os: [process.platform], cpu: [process.arch] },
    "node_modules/binary-for-another": { os: ["plan9"], cpu: [process.arch] },
  },
};

/** What the simulated npm installs in place of the loader of scripts. It records a build instead of making it. */
const BUILDER = `import { appendFileSync, mkdirSync, writeFileSync } from "node:fs";
if (process.argv[1].endsWith("main.ts")) {
  appendFileSync("builds", "one\\n");
  // A build takes longer than the moment between two starts.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000);
  mkdirSync(".build", { recursive: true });
  writeFileSync(".build/sources.json", JSON.stringify({ root: process.cwd(), versions: [] }));
}
process.exit();`;

/** A checkout with a simulated npm. It records its calls, and installs the tool's binary unless it is told not to. */
function checkout(name = "R&D 研发") {
  const root = join(mkdtempSync(join(tmpdir(), "quorvel-set-up-")), name);
  onTestFinished(() => rmSync(join(root, ".."), { recursive: true, force: true, maxRetries: 10 }));
  mkdirSync(join(root, "patches"), { recursive: true });
  for (const script of SCRIPTS) {
    const copy = join(root, "scripts", script);
    mkdirSync(dirname(copy), { recursive: true });
    copyFileSync(join(import.meta.dirname, script), copy);
  }
  copyFileSync(join(import.meta.dirname, "../package.json"), join(root, "package.json"));
  writeFileSync(join(root, "package-lock.json"), JSON.stringify(LOCK));
  writeFileSync(
    join(root, "npm-cli.js"),
    `import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
    if (existsSync("obstacle") && !(existsSync("copies") && process.argv.includes("--prefer-offline"))) {
      console.error(readFileSync("obstacle", "utf8"));
      process.exit(1);
    }
    writeFileSync("proxy", process.env.https_proxy ?? "none");
    writeFileSync("cache", process.env.npm_config_cache);
    if (process.argv[2] === "view") process.exit();
    appendFileSync("calls", "ci\\n");
    if (existsSync("ends-start")) {
      process.kill(process.ppid, "SIGKILL");
      await new Promise((resolve) => setTimeout(resolve, 150_000));
    }
    mkdirSync("node_modules/tsx", { recursive: true });
    writeFileSync("node_modules/tsx/index.mjs", ${JSON.stringify(BUILDER)});
    writeFileSync("node_modules/tsx/package.json", '{"exports":"./index.mjs"}');
    if (!existsSync("leaves-out")) mkdirSync("node_modules/${BINARY}", { recursive: true });`,
  );
  const linesOf = (name: string) => readFileSync(join(root, name), "utf8").split("\n").length - 1;
  const run = async (script: string, options: SpawnOptions = {}) => {
    const env = {
      ...process.env,
      npm_execpath: join(root, "npm-cli.js"),
      QUORVEL_BUILD: "",
      // Any program counts as a browser here.
      QUORVEL_BROWSER: process.execPath,
      ...options.env,
    };
    const child = spawn(process.execPath, [join(root, "scripts", script)], { stdio: "pipe", ...options, env });
    let output = "";
    child.stderr?.on("data", (text) => {
      output += text;
    });
    const [status] = await once(child, "close");
    return { status, output };
  };
  return {
    path: (name: string) => join(root, name),
    linesOf,
    run,
    async setUp(expectedStatus = 0) {
      expect(await run("set-up.mjs")).toMatchObject({ status: expectedStatus });
      return linesOf("calls");
    },
  };
}

test("an interrupted installation doesn't block the next one, even if another process has its id by now", async () => {
  const { path, setUp } = checkout();
  writeFileSync(path(".installing"), String(process.pid));
  utimesSync(path(".installing"), new Date(0), new Date(0));
  expect(await setUp()).toBe(1);
  expect(await setUp()).toBe(1);
});

test("a download ends with its start, however that ends, and the next start installs", async () => {
  const { path, run, setUp } = checkout();
  writeFileSync(path("ends-start"), "");
  // This waits until npm has ended too, since it has the same output.
  expect(await run("set-up.mjs")).not.toMatchObject({ status: 0 });
  rmSync(path("ends-start"));
  expect(await setUp()).toBe(2);
});

test("an installation without a connection makes do with npm's copies", async () => {
  const { path, setUp } = checkout();
  writeFileSync(path("obstacle"), "npm error code ENOTFOUND");
  writeFileSync(path("copies"), "");
  expect(await setUp()).toBe(1);
});

test.each([
  ["ENOTFOUND", "连接不上"],
  ["SELF_SIGNED_CERT_IN_CHAIN", "安全网关"],
  ["UNABLE_TO_VERIFY_LEAF_SIGNATURE", "安全网关"],
  ["CERT_HAS_EXPIRED", "npm config delete registry"],
  ["E407", "代理要求登录"],
  ["E403", "请求被拒绝"],
  ["E503", "请求被拒绝"],
])("an installation that can't download because of %s names the reason", async (code, reason) => {
  const { path, run } = checkout();
  writeFileSync(path("obstacle"), `npm error code ${code}`);
  expect(await run("set-up.mjs")).toEqual({ status: 1, output: expect.stringContaining(reason) });
});

test.skipIf(process.platform === "win32")("an installation uses the proxy of the system's settings", async () => {
  const tools = recordingTools();
  for (const name of ["http_proxy", "https_proxy", "all_proxy", "XDG_CURRENT_DESKTOP"])
    for (const variable of [name, name.toUpperCase()]) vi.stubEnv(variable, undefined);
  tools.install(
    "gsettings",
    `echo "org.gnome.system.proxy mode 'manual'
org.gnome.system.proxy.https host 'gateway'
org.gnome.system.proxy.https port 8080"`,
  );
  tools.install("scutil", "printf '  HTTPSEnable : 1\\n  HTTPSProxy : gateway\\n  HTTPSPort : 8080\\n'");
  const { path, setUp } = checkout();
  await setUp();
  expect(readFileSync(path("proxy"), "utf8")).toBe("http://gateway:8080");
});

test("an installation leaves npm's own copies alone where it may not write to them", async () => {
  const { path, run } = checkout();
  mkdirSync(path("npm"));
  // Root may write to any folder, but not into a file.
  writeFileSync(path("npm/_cacache"), "");
  for (const [npm_config_cache, used] of Object.entries({ [path("npm")]: ".build/npm", [path("new")]: "new" })) {
    rmSync(path("node_modules"), { recursive: true, force: true });
    expect((await run("set-up.mjs", { env: { npm_config_cache } })).status).toBe(0);
    expect(readFileSync(path("cache"), "utf8")).toBe(path(used));
  }
});

test("an update that the disk has no room for says so, and leaves the earlier build", async () => {
  const { path, run, setUp, linesOf } = checkout();
  await setUp();
  mkdirSync(path(".build"));
  writeFileSync(path(".build/sources.json"), "of an earlier version");
  writeFileSync(
    path("full-disk.cjs"),
    `require("fs").statfsSync = () => ({ bfree: 1e6, bavail: 1e3, bsize: 4096 });
    require("module").syncBuiltinESMExports();`,
  );
  const NODE_OPTIONS = `--require ${JSON.stringify(path("full-disk.cjs"))}`;
  const update = await run("prepare.mjs", { env: { NODE_OPTIONS } });
  expect(update).toEqual({ status: 1, output: expect.stringContaining("磁盘空间不足") });
  expect(existsSync(path("builds"))).toBe(false);
  expect((await run("prepare.mjs")).status).toBe(0);
  expect(linesOf("builds")).toBe(1);
});

test("starts at the same time install and build once", async () => {
  const { run, linesOf } = checkout();
  const starts = await Promise.all([1, 2, 3].map(() => run("prepare.mjs")));
  expect(starts).toMatchObject([{ status: 0 }, { status: 0 }, { status: 0 }]);
  expect([linesOf("calls"), linesOf("builds")]).toEqual([1, 1]);
});

test("a build counts though the project's path is written in another way", async () => {
  const { path, run } = checkout();
  symlinkSync(path("."), path("../same"), "junction");
  mkdirSync(path(".build"));
  writeFileSync(path(".build/sources.json"), JSON.stringify({ root: path("../same"), versions: [] }));
  expect((await run("prepare.mjs")).status).toBe(0);
  expect(existsSync(path("builds"))).toBe(false);
});

test("an update waits until the running program is quit, which is given the launch meanwhile", async () => {
  const { path, run, linesOf } = checkout();
  for (const name of ["HOME", "XDG_CONFIG_HOME", "APPDATA"]) vi.stubEnv(name, path("home"));
  onTestFinished(() => void vi.unstubAllEnvs());
  mkdirSync(path(".build/main"), { recursive: true });
  writeFileSync(path(".build/sources.json"), "of an earlier version");
  writeFileSync(path(".build/main/entry.js"), 'console.error("launched");');
  const app = new DesktopApp({ name: "Lumaro", endProcess: () => {} });
  expect(await app.requestSingleInstanceLock()).toBe(true);
  expect(await run("start.mjs")).toEqual({
    status: 0,
    output: expect.stringMatching(/^Lumaro 正在运行.*\nlaunched\n$/),
  });
  expect(["calls", "builds"].some((name) => existsSync(path(name)))).toBe(false);

  await app.exit();
  expect(await run("start.mjs")).toEqual({ status: 0, output: "launched\n" });
  expect([linesOf("calls"), linesOf("builds")]).toEqual([1, 1]);
});

/** An account that may not write to the checkout. Nothing is forbidden to root itself. */
const stranger = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {};
const hasStranger = process.platform !== "win32" && spawnSync(process.execPath, ["-e", ""], stranger).status === 0;

test.skipIf(!hasStranger)("a start that can't write to the program's folder says so, and ends", async () => {
  const { path, run } = checkout();
  chmodSync(path(".."), 0o755);
  chmodSync(path("."), 0o555);
  onTestFinished(() => chmodSync(path("."), 0o755));
  const { status, output } = await run("prepare.mjs", stranger);
  expect(status).toBe(1);
  expect(output).toMatch(/^没有权限写入 Lumaro 所在的文件夹：.*R&D 研发\n.*\n$/);
});

/** Lets every folder look like one on a server. */
const ON_SERVER = `--import=data:text/javascript,${encodeURIComponent(
  'import fs from "node:fs"; fs.realpathSync.native = () => "\\\\\\\\server\\\\home";',
)}`;

test.skipIf(!hasStranger).each([
  ["without a browser", "Lumaro", { QUORVEL_BROWSER: "no-browser" }, "没有找到 Chrome"],
  ["in a folder whose path can't be built", "C#", {}, "不能有“#”"],
  ["on a server's drive", "Lumaro", { NODE_OPTIONS: ON_SERVER }, "不能放在网络文件夹"],
])("a first start %s says so before it downloads anything", async (_, folder, env, complaint) => {
  const { path, run } = checkout(folder);
  chmodSync(path(".."), 0o755);
  const start = await run("prepare.mjs", { ...stranger, env });
  expect(start).toEqual({ status: 1, output: expect.stringContaining(complaint) });
  expect(existsSync(path("calls"))).toBe(false);
});

test("a first start on a disk without links says so before it downloads anything", async () => {
  const { path, run } = checkout();
  writeFileSync(
    path("no-links.cjs"),
    `require("fs").symlinkSync = () => { throw new Error("EISDIR"); };
    require("module").syncBuiltinESMExports();`,
  );
  const start = await run("prepare.mjs", {
    env: { NODE_OPTIONS: `--require ${JSON.stringify(path("no-links.cjs"))}` },
  });
  expect(start).toEqual({ status: 1, output: expect.stringContaining("不能放在 U 盘") });
  expect(existsSync(path("calls"))).toBe(false);
});

test("checkouts with a hard link to the same stamp file don't overwrite each other's stamp", async () => {
  const { path, setUp } = checkout();
  mkdirSync(path("node_modules"));
  writeFileSync(path("shared"), "another lock file's");
  linkSync(path("shared"), path("node_modules/.installed-lock"));
  expect(await setUp()).toBe(1);
  expect(readFileSync(path("shared"), "utf8")).toBe("another lock file's");
});

test("an installation that lacks a tool's binary is repeated", async () => {
  const { path, setUp } = checkout();
  writeFileSync(path("leaves-out"), "");
  expect(await setUp(1)).toBe(1);
  rmSync(path("leaves-out"));
  expect(await setUp()).toBe(2);
  rmSync(path(`node_modules/${BINARY}`), { recursive: true });
  expect(await setUp()).toBe(3);
  expect(await setUp()).toBe(3);
});

test("versions of Node that can't work are refused, and the refusal names those that can", () => {
  const unfit = ["0.12.18", "20.18.3", "21.7.3", "22.11.0", "22.16.0", "23.11.1", "24.1.0", "24.13.0", "25.2.1"];
  const fit = ["20.19.0", "20.20.2", "22.17.0", "24.13.1", "24.20.0", "25.6.0", "26.0.0", "30.1.2"];
  expect([...unfit, ...fit].filter(misfit)).toEqual(unfit);
  const readme = readFileSync(join(import.meta.dirname, "../README.md"), "utf8");
  expect(["20.19", "22.17", "24.13.1", "25.6"].filter((version) => !readme.includes(version))).toEqual([]);
  expect(["x64", "arm64", "ia32"].filter(processorMisfit)).toEqual(["ia32"]);
  expect(misfit("21.7.3")).toMatch(/Node\.js 21\.7\.3 .*20\.19\.0 .*22\.17\.0 .*24\.13\.1 .*25\.6\.0/);
});

test.each(["start.cjs", "fitting-node.cjs"])("an old Node can read %s, which tells that it is too old", (name) => {
  const source = readFileSync(join(import.meta.dirname, name), "utf8");
  expect(() =>
    parse(source, { ecmaVersion: 2015, sourceType: "script", allowReturnOutsideFunction: true }),
  ).not.toThrow();
});
