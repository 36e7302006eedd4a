/** The slides editor's host in the main process: its windows, its documents' files, and its part in a quit. */

export type { ModelLender } from "../ai/index.ts";
export type { LiveMcpOptions } from "./agents/live-mcp.ts";
export { ask, busyQuestion, cannotOpen, type Question, unsavedAtQuit } from "./dialogs/questions.ts";
export { LateSlidesHost, loadNativeHost, type SlidesBesideConversation } from "./late-host.ts";
export {
  NativeSlidesLifecyclePort,
  type SurfaceAdmission,
} from "./lifecycle/lifecycle-port.ts";
export type { AttemptResult, LifecycleAction, LifecycleIntent, SlidesLifecycleResult } from "./lifecycle/records.ts";
export { PptxNativeHost } from "./native-host.ts";
export type { SlidesHostOptions } from "./state/host.ts";
