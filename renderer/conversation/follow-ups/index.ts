/** Follow-ups: messages that the person adds to a running turn, past the queue. */
export { FollowUpButton, QueuedFollowUpButton } from "./buttons.tsx";
export type { Said } from "./pending.ts";
export { FollowUpRecovery } from "./recovery.tsx";
export { sendFollowUp } from "./sending.ts";
export { FollowUpStatusLine } from "./status-line.tsx";
