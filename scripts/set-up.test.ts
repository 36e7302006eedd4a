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
import { expect, onTestFinished, test } from "vitest";

/** A checkout whose `npm` notes that it ran. */
function checkout() {
  const root = mkdtempSync(join(tmpdir(), "quorvel-set-up-"));
  onTestFinished(() => rmSync(root, { recursive: true, force: true, maxRetries: 10 }));
  mkdirSync(join(root, "scripts"));
  mkdirSync(join(root, "node_modules/.bin"), { recursive: true });
  for (const name of ["run.mjs", "set-up.mjs"])
    copyFileSync(join(import.meta.dirname, name), join(root, "scripts", name));
  writeFileSync(join(root, "package-lock.json"), "{}");
  writeFileSync(join(root, "node_modules/.bin/npm"), "#!/bin/sh\necho ran >> calls\n", { mode: 0o755 });
  writeFileSync(join(root, "node_modules/.bin/npm.cmd"), "@echo ran>> calls\r\n");
  return {
    path: (name: string) => join(root, name),
    async setUp() {
      const child = spawn(process.execPath, [join(root, "scripts/set-up.mjs")], { stdio: "ignore" });
      expect(await once(child, "exit")).toEqual([0, null]);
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
  writeFileSync(path("shared"), "another lock file's");
  linkSync(path("shared"), path("node_modules/.installed-lock"));
  expect(await setUp()).toBe(1);
  expect(readFileSync(path("shared"), "utf8")).toBe("another lock file's");
});
