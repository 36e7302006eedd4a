/** Editors in the slots of a window's page, for any kind of document. See README.md. */
export { AgentOpenRequests } from "./agent-opens.ts";
export { spendAttestation } from "./attestations.ts";
export { EditorRequests, type RelayAnswer, type SendToPage } from "./editor-requests.ts";
export type * from "./hosted-editor.ts";
export {
  boundsInWindow,
  changeDisplay,
  emitHosted,
  type HostedRecord,
  hostedSnapshot,
  layView,
  newHosted,
  snapshotAndSubscribe,
} from "./hosted-record.ts";
export { HostedSurfaceManager, MAX_RESIDENT_SURFACES, resolveDevelopmentSurfaceLimit } from "./manager.ts";
export { type RecentFiles, recentFilesOf } from "./recent-files.ts";
export { HostedSurfaceControlRouter, SurfaceRefusal } from "./router.ts";
export { allowsFrameUrl, followShellPage, isSuspended, MAIN_HOST, type ShellPage } from "./shell-page.ts";
