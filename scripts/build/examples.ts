/**
 * Creates the gallery's examples. This takes a few seconds, so they are cached until their contents or the fonts
 * change.
 */
import { fork, spawnSync } from "node:child_process";
import { createHash, randomUUID } from "node:crypto";
import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { cp, rm } from "node:fs/promises";
import { join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { ROOT, sourceFiles } from "../source-files.ts";

const MAKER = join(ROOT, "scripts", "examples");
const KEPT = join(ROOT, "node_modules", ".cache", "quorvel-examples");

export const EXAMPLE_SOURCES = sourceFiles("scripts/examples/", /./)
  .map((file) => join(ROOT, file))
  .sort();

/** The installed Chinese fonts. Pictures that were made without one are made again when there is one. */
function fonts(): string {
  const { stdout } = spawnSync("fc-list", [":lang=zh", "family"], { encoding: "utf8" });
  return (stdout ?? "").split("\n").sort().join("\n");
}

/** Creates the examples. The program works without them, so a failure only ends a build in CI. */
export async function makeExamples(folder: string): Promise<void> {
  const digest = createHash("sha256").update(fonts());
  for (const path of EXAMPLE_SOURCES) digest.update(readFileSync(path));
  const kept = join(KEPT, digest.digest("hex").slice(0, 16));
  let made = kept;
  if (!existsSync(kept)) {
    // This runs in a separate process, which uses a processor core that the bundler doesn't need.
    const draft = join(KEPT, randomUUID());
    const [code] = await once(fork(join(MAKER, "main.ts"), [draft]), "exit");
    if (code !== 0) {
      await rm(draft, { recursive: true, force: true });
      if (process.env.CI) throw new Error("The gallery's examples could not be made");
      return console.error("The gallery's examples could not be made. Its cases show none.");
    }
    // This fails if another build has finished first.
    await rename(draft, kept).catch(() => {
      made = draft;
    });
  }
  await cp(made, folder, { recursive: true });
  if (made !== kept) await rm(made, { recursive: true });
}
