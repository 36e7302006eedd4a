/** Folders of the person's own that conversations may work in. */
export { WORKSPACE_ROUTES } from "./routes.ts";
export { enterWorkspace } from "./workspaces.ts";
