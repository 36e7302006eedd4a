import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  copyFileSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parse } from "acorn";
import { expect, onTestFinished, test } from "vitest";
import { misfit } from "./fitting-node.cjs";

const BINARY = "binary-for-this-computer";
/** A lock file with a tool that has a binary for each kind of computer. */
const LOCK = {
  packages: {
    "node_modules/tool": { optionalDependencies: { [BINARY]: "1", "binary-for-another": "1" } },
    [`node_modules/${BINARY}`]: { os: [process.platform], cpu: [process.arch] },
    "node_modules/binary-for-another": { os: ["plan9"], cpu: [process.arch] },
  },
};

/** A checkout with a simulated npm. It records its calls, and installs the tool's binary unless it is told not to. */
function checkout() {
  const root = join(mkdtempSync(join(tmpdir(), "quorvel-set-up-")), "R&D 研发");
  onTestFinished(() => rmSync(join(root, ".."), { recursive: true, force: true, maxRetries: 10 }));
  mkdirSync(join(root, "scripts"), { recursive: true });
  mkdirSync(join(root, "patches"));
  for (const name of ["run.mjs", "set-up.mjs", "patches.mjs", "fitting-node.cjs"])
    copyFileSync(join(import.meta.dirname, name), join(root, "scripts", name));
  copyFileSync(join(import.meta.dirname, "../package.json"), join(root, "package.json"));
  writeFileSync(join(root, "package-lock.json"), JSON.stringify(LOCK));
  writeFileSync(
    join(root, "npm-cli.js"),
    `import { appendFileSync, existsSync, mkdirSync } from "node:fs";
    appendFileSync("calls", process.argv[2] + "\\n");
    mkdirSync(existsSync("leaves-out") ? "node_modules" : "node_modules/${BINARY}", { recursive: true });`,
  );
  return {
    path: (name: string) => join(root, name),
    async setUp(expectedStatus = 0) {
      const env = { ...process.env, npm_execpath: join(root, "npm-cli.js") };
      const child = spawn(process.execPath, [join(root, "scripts/set-up.mjs")], { stdio: "ignore", env });
      expect(await once(child, "exit")).toEqual([expectedStatus, null]);
      return readFileSync(join(root, "calls"), "utf8").split("\n").length - 1;
    },
  };
}

test("an interrupted installation holds up no later one, though its process id is a stranger's by now", async () => {
  const { path, setUp } = checkout();
  writeFileSync(path(".installing"), String(process.pid));
  utimesSync(path(".installing"), new Date(0), new Date(0));
  expect(await setUp()).toBe(1);
  expect(await setUp()).toBe(1);
});

test("checkouts that share their stamp by a hard link don't undo each other's", async () => {
  const { path, setUp } = checkout();
  mkdirSync(path("node_modules"));
  writeFileSync(path("shared"), "another lock file's");
  linkSync(path("shared"), path("node_modules/.installed-lock"));
  expect(await setUp()).toBe(1);
  expect(readFileSync(path("shared"), "utf8")).toBe("another lock file's");
});

test("an installation without a tool's binary counts for nothing, and is made again", async () => {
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
  expect(misfit("21.7.3")).toMatch(/Node\.js 21\.7\.3 .*20\.19\.0 .*22\.17\.0 .*24\.13\.1 .*25\.6\.0/);
});

test.each(["start.cjs", "fitting-node.cjs"])("an old Node can read %s, which tells that it is too old", (name) => {
  const source = readFileSync(join(import.meta.dirname, name), "utf8");
  expect(() =>
    parse(source, { ecmaVersion: 2015, sourceType: "script", allowReturnOutsideFunction: true }),
  ).not.toThrow();
});
