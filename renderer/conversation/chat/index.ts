/**
 * The messages and queues of the threads that this page follows. Sends messages, and passes texts and files to
 * composers.
 */
export { deleteExchange, deleteTeamMessage } from "./deleting.ts";
export { loadOlderMessages, upsertSteeringMessage } from "./history.ts";
export { describeViews, inView, waitForEditors } from "./in-view.ts";
export {
  NEW_THREAD,
  type PendingChatInsert,
  setPendingChatInsert,
  takePendingInserts,
  usePendingInserts,
} from "./pending-insert.ts";
export { catchUp, followThread } from "./rooms.ts";
export {
  isRefusal,
  messageAgain,
  type OutgoingMessage,
  type SendOutcome,
  sendThreadMessage,
  stopTurn,
  trySending,
  unstoredPartsOf,
  untilEditorsOpen,
} from "./sending.ts";
export { followConversations } from "./socket-events.ts";
export { isRunning, messageKey, type ThreadState } from "./thread-state.ts";
export { getThreadState, onThreadStatesShown, useThreadState } from "./thread-store.ts";
