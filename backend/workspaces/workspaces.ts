/** The folders that the person has chosen for conversations. */
import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import type { Workspace } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { liesIn, realLocation } from "../files/index.ts";
import { isWide } from "../interactions/index.ts";
import { existingFolder } from "./folders.ts";

/** The maximum number of folders in the list. Conversations keep folders that are no longer listed. */
const MAX_KEPT = 12;

/** The folders, with the last used one first. */
export function recentWorkspaces({ store }: Backend): Workspace[] {
  return store
    .records<Omit<Workspace, "name">>(
      "SELECT json_object('id', id, 'path', path) FROM workspaces ORDER BY used_at DESC LIMIT ?",
      MAX_KEPT,
    )
    .map(({ id, path }) => ({ id, path, name: basename(path) }));
}

/** Adds a folder. Agents can read and write there without asking, so it must not contain half of the person's files. */
export async function addWorkspace(backend: Backend, picked: string): Promise<Workspace> {
  // The path has to be the real one, so that files in the folder are recognised.
  const path = await realLocation(await existingFolder(picked));
  const { dataRoot } = backend.settings;
  if (
    liesIn(await realLocation(dataRoot), path) ||
    liesIn(path, await realLocation(dataRoot)) ||
    (await isWide(backend, path))
  )
    refuse("WORKSPACE_TOO_WIDE");
  backend.store.run(
    "INSERT INTO workspaces VALUES (?, ?, ?) ON CONFLICT (path) DO UPDATE SET used_at = excluded.used_at",
    randomUUID(),
    path,
    Date.now(),
  );
  return recentWorkspaces(backend).find((workspace) => workspace.path === path) ?? refuse("INTERNAL");
}

/** Chooses a workspace for a new conversation. */
export async function enterWorkspace(backend: Backend, id: string): Promise<string> {
  const [path] = backend.store.values("SELECT path FROM workspaces WHERE id = ?", id).map(String);
  const folder = await realLocation(await existingFolder(path ?? refuse("WORKSPACE_MISSING")));
  backend.store.run("UPDATE workspaces SET used_at = ? WHERE id = ?", Date.now(), id);
  return folder;
}
