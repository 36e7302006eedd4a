/** What the person adds to a turn while it runs, past the queue. */
export { FollowUpButton, QueuedFollowUpButton } from "./buttons.tsx";
export type { Said } from "./pending.ts";
export { FollowUpRecovery } from "./recovery.tsx";
export { sendFollowUp } from "./sending.ts";
export { FollowUpStatusLine } from "./status-line.tsx";
