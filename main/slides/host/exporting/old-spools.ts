import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";

const MAX_AGE_MS = 24 * 60 * 60 * 1000;

/** Deletes the folders of processes that were killed, which may contain pictures of whole presentations. */
export async function removeOldSpools(spoolRoot: string): Promise<void> {
  const names = await readdir(spoolRoot).catch(() => []);
  const removals = names
    .filter((name) => /^(ingress|job)-/.test(name))
    .map(async (name) => {
      const folder = join(spoolRoot, name);
      // Newer folders may be used by another instance with the same profile.
      const isOld = (await stat(folder)).mtimeMs < Date.now() - MAX_AGE_MS;
      if (isOld) await rm(folder, { recursive: true, force: true });
    });
  await Promise.allSettled(removals);
}
