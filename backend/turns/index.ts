/** Turns: the work of an agent on a message, until its answer. */
export { closeInterruptedTurns } from "./interrupted.ts";
export { queueState, waitingMessages, withdrawWaiting } from "./queue.ts";
export { TURN_ROUTES } from "./routes.ts";
export { beginScheduledTurn, send } from "./sending.ts";
export { THREAD_ROUTES } from "./thread-routes.ts";
