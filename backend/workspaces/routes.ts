import type { Handlers } from "../server/handlers.ts";
import { addWorkspace, recentWorkspaces } from "./workspaces.ts";

export const WORKSPACE_ROUTES = {
  workspaces: (backend) => ({ workspaces: recentWorkspaces(backend) }),
  addWorkspace: (backend, { body }) => addWorkspace(backend, body.path),
} satisfies Partial<Handlers>;
