/** The messages and queues of the threads that the page follows, and sending to them. */
export { deleteExchange, deleteTeamMessage } from "./deleting.ts";
export { loadOlderMessages, upsertSteeringMessage } from "./history.ts";
export { catchUp, followThread } from "./rooms.ts";
export {
  isRefusal,
  lastMessageAgain,
  type OutgoingMessage,
  type SendOutcome,
  sendThreadMessage,
  stopTurn,
  trySending,
} from "./sending.ts";
export { followConversations } from "./socket-events.ts";
export { isRunning, messageKey, type ThreadState } from "./thread-state.ts";
export { getThreadState, onThreadStatesShown, useThreadState } from "./thread-store.ts";
