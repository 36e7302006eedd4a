/**
 * Migrates the data that a backend needs at its very first start. The services wait for this, so large data is migrated
 * later.
 */
import { join } from "node:path";
import { tryOrLog } from "../log.ts";
import { copyLegacyUserCatalogs } from "./catalogs.ts";
import { mirrorFile } from "./mirror.ts";
import type { Roots } from "./roots.ts";
import { copyRedisDumpIfEmpty, removeStaleAofDir } from "./store.ts";
import { carryTree, summarize } from "./trees.ts";

/** Migrates the data. Returns a description for the log, or undefined if nothing was migrated. */
export async function prepareMacosLegacyDataForStartup(roots: Roots): Promise<string | undefined> {
  const { legacyRoot, dataRoot } = roots;
  const steps = {
    "store log": () => removeStaleAofDir(roots),
    store: () => copyRedisDumpIfEmpty(roots),
    secrets: () => summarize("secrets", carryTree(join(legacyRoot, "secrets"), join(dataRoot, "secrets"), mirrorFile)),
    catalogs: () => summarize("agent catalogs", copyLegacyUserCatalogs(roots)),
  };
  const done: string[] = [];
  for (const [name, step] of Object.entries(steps))
    await tryOrLog(`macOS legacy ${name}`, () => {
      const part = step();
      if (part) done.push(part);
    });
  return done.join(", ") || undefined;
}
