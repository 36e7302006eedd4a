import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { removeOldSpools } from "./old-spools.ts";

test("only files of ended processes are removed", async () => {
  const root = mkdtempSync(join(tmpdir(), "quorvel-spool-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const name of ["ingress-old", "job-old", "ingress-new", "media-utility"]) {
    mkdirSync(join(root, name, "inner"), { recursive: true });
    if (!name.endsWith("-new")) utimesSync(join(root, name), 0, 0);
  }
  await removeOldSpools(root);
  expect(readdirSync(root)).toEqual(["ingress-new", "media-utility"]);
  await removeOldSpools(join(root, "absent"));
});
