/** The list of threads, and the actions on them. */
export { archiveThreads, deleteThreads, purgeThreads, restoreThread, threadMenu } from "./actions.tsx";
export { followThreads } from "./follow.ts";
export { NO_FINDING, showNextMatch, useFinding, useSoughtHere } from "./search.ts";
export { ArchiveScreen, TrashScreen } from "./shelf-screens.tsx";
export { closePane, panesShowing, setSplitPaneTarget, useSplitView, useSplitViewShortcuts } from "./split-view.ts";
export {
  changeThread,
  createThread,
  findThread,
  loadThreads,
  useThread,
  useThreadList,
  useThreadsLoaded,
} from "./thread-list.ts";
export { threadTitle } from "./title.ts";
