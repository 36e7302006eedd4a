/** Lets a page open recent files, and no others. The page exchanges the path for a grant, which permits one open. */
import { randomToken } from "../../ipc/index.ts";
import type { InternalHandlers } from "../messages/internal-handlers.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";

const OPEN = "open-pptx";
const PATH_GRANT_MS = 60_000;

export const pathAliasHandlers = {
  async registerPublicPathAlias({ host, editor }, { alias, operation }) {
    if (operation !== OPEN) throw new Error("The public path operation is unsupported");
    const path = await host.recentFiles.find(alias);
    if (path === undefined) throw new Error("The public path alias is not in the recent-file capability set");
    const grant = randomToken("path-grant", 24);
    const expiresAt = Date.now() + PATH_GRANT_MS;
    editor.recentPathGrants.set(grant, { path, expiresAt });
    return { grant, expiresAt };
  },

  consumePathAlias({ editor }, { grant, operation }) {
    const granted = editor.recentPathGrants.get(grant);
    editor.recentPathGrants.delete(grant);
    const consumed = granted !== undefined && granted.expiresAt >= Date.now() && operation === OPEN;
    if (consumed) editor.consumedPathAlias = granted;
    return { consumed };
  },

  revokeResourceGrant({ editor }, { grant }) {
    editor.recentPathGrants.delete(grant);
  },
} satisfies InternalHandlers;

export async function takeGrantedAlias(host: SlidesHost, editor: Editor, alias: string): Promise<string> {
  const granted = editor.consumedPathAlias;
  editor.consumedPathAlias = undefined;
  if (granted?.path !== alias || granted.expiresAt < Date.now()) {
    throw new Error("The public path alias is not backed by a consumed one-shot grant");
  }
  if (!(await host.recentFiles.find(alias))) throw new Error("The granted recent file is no longer authorized");
  return alias;
}
