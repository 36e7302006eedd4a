/** Editors that lie in the slots of a window's page, whatever they edit. See README.md. */
export type * from "./hosted-editor.ts";
export { HostedSurfaceManager, MAX_RESIDENT_SURFACES, resolveDevelopmentSurfaceLimit } from "./manager.ts";
export { HostedSurfaceControlRouter, type SurfaceControlHandlers, SurfaceRefusal } from "./router.ts";
