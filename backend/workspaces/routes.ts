import type { Handlers } from "../base/index.ts";
import { listFolders, showFolder } from "./folders.ts";
import { addWorkspace, recentWorkspaces } from "./workspaces.ts";

export const WORKSPACE_ROUTES = {
  workspaces: (backend) => ({ workspaces: recentWorkspaces(backend) }),
  addWorkspace: (backend, { body }) => addWorkspace(backend, body.path),
  listFolders: (_backend, { query }) => listFolders(query.path),
  showFolder: (_backend, { body }) => showFolder(body.path),
} satisfies Partial<Handlers>;
