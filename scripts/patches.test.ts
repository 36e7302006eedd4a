import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { ROOT } from "./source-files.ts";

const FILE = "node_modules/grid/index.js";
const INSTALLED = "one\ntwo\nthree\ntwo\n";

/** A patch that replaces one line of the installed file, in the format of `git diff --no-index`. */
function patch(own: string, ...changed: readonly string[]): string {
  const files = [`diff --git a/${FILE}.original b/${FILE}`, `--- a/${FILE}.original`, `+++ b/${FILE}`];
  return ["Why.", "", ...files, "@@ -1 +1 @@", `-${own}`, ...changed.map((line) => `+${line}`), ""].join("\n");
}

/** A checkout with a package whose file is shared with another checkout. */
function checkout() {
  const root = mkdtempSync(join(tmpdir(), "quorvel-patches-"));
  onTestFinished(() => rmSync(root, { recursive: true, force: true, maxRetries: 10 }));
  for (const folder of ["scripts", "patches"]) mkdirSync(join(root, folder));
  for (const name of ["run.mjs", "patches.mjs"])
    copyFileSync(join(import.meta.dirname, name), join(root, "scripts", name));
  writeFileSync(join(root, "other-checkout.js"), INSTALLED);
  function install(): void {
    const folder = join(root, FILE, "..");
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder, { recursive: true });
    linkSync(join(root, "other-checkout.js"), join(root, FILE));
  }
  install();
  return {
    install,
    read: (name = FILE) => readFileSync(join(root, name), "utf8"),
    write: (name: string, content: string) => writeFileSync(join(root, name), content),
    remove: (name: string) => rmSync(join(root, name)),
    /** Applies the patches. Returns the error's message, if there is one. */
    async apply() {
      const script = 'import { patchPackages } from "./scripts/patches.mjs"; await patchPackages();';
      const child = spawn(process.execPath, ["--input-type=module", "--eval", script], { cwd: root });
      const [said] = await Promise.all([text(child.stderr), once(child, "exit")]);
      return said;
    },
  };
}

test("packages follow their patches, also when these change or go, and when a package is installed again", async () => {
  const { install, read, write, remove, apply } = checkout();
  write("patches/a.patch", patch("one", "1", "1½"));
  write("patches/b.patch", patch("three", "3"));
  expect([await apply(), read()]).toEqual(["", "1\n1½\ntwo\n3\ntwo\n"]);
  expect([await apply(), read()]).toEqual(["", "1\n1½\ntwo\n3\ntwo\n"]);
  write("patches/a.patch", patch("one", "first"));
  expect([await apply(), read()]).toEqual(["", "first\ntwo\n3\ntwo\n"]);
  install();
  expect([await apply(), read()]).toEqual(["", "first\ntwo\n3\ntwo\n"]);
  remove("patches/a.patch");
  remove("patches/b.patch");
  expect([await apply(), read()]).toEqual(["", INSTALLED]);
  expect(read("other-checkout.js")).toBe(INSTALLED);
});

test.each([
  ["four", "no place"],
  ["two", "2 places"],
])("a patch that finds its line %s in %s stops everything, and changes nothing", async (own, places) => {
  const { read, write, apply } = checkout();
  write("patches/a.patch", patch("one", "1"));
  write("patches/b.patch", patch(own, "changed"));
  expect(await apply()).toContain(`patches/b.patch finds ${places} in ${FILE}`);
  expect(read()).toBe(INSTALLED);
});

test("each patch names a test that shows it, or only saves time", () => {
  const names = readdirSync(join(ROOT, "patches")).filter((name) => name.endsWith(".patch"));
  const unproven = names.filter((name) => {
    const head = readFileSync(join(ROOT, "patches", name), "utf8").split("\n--- a/")[0] ?? "";
    const [, proof = ""] = /^Test: (.*)$/m.exec(head) ?? [];
    return !(proof.startsWith("none, it only saves time") || existsSync(join(ROOT, proof)));
  });
  expect(unproven).toEqual([]);
});
