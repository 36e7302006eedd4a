/** The presentations that were opened last. The page learns the paths of those in threads only, which it knows anyway. */
import { createHash } from "node:crypto";
import { realpath, stat } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
import type { DesktopData } from "../../../shared/desktop/index.ts";
import { resolveLumaroUserDataRoot } from "../../base/index.ts";
import type { Slides } from "../state.ts";

const idOf = (path: string) => createHash("sha256").update(path).digest("base64url");

export async function listRecentDecks({ host }: Slides): Promise<DesktopData<"pptx.listRecent">> {
  const paths = await host.getRecentFiles();
  const projects = await realpath(join(resolveLumaroUserDataRoot(), "projects")).catch(() => undefined);
  const decks = await Promise.all(
    paths.map(async (path) => {
      const modifiedAt = (await stat(path).catch(() => undefined))?.mtimeMs;
      if (modifiedAt === undefined) return [];
      const [threadId = ".."] = projects ? relative(projects, path).split(sep) : [];
      const place = threadId === ".." ? { id: idOf(path), folder: basename(dirname(path)) } : { threadId, path };
      return [{ name: basename(path), modifiedAt, ...place }];
    }),
  );
  return decks.flat();
}

/** Answers false when the file has gone. */
export async function openRecentDeck({ host, openDeck }: Slides, id: string): Promise<boolean> {
  const path = (await host.getRecentFiles()).find((each) => idOf(each) === id);
  if (path === undefined || !(await stat(path).catch(() => undefined))) return false;
  await openDeck(path);
  return true;
}
