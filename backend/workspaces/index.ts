/** Folders of the person's own in which conversations can work. */
export { WORKSPACE_ROUTES } from "./routes.ts";
export { enterWorkspace } from "./workspaces.ts";
