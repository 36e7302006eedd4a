/** The message list, with its bubbles and their timelines. */
export { StatusIcon, taskIcon, type WorkStatus } from "./activity/status-icon.tsx";
export { formatDuration, runStatusOf } from "./activity/summary.ts";
export { suppressFollowing } from "./disclosure.ts";
export { MessageList } from "./message-list.tsx";
export { Reply } from "./reply.tsx";
export { awaitMessage, revealTask } from "./revealing.ts";
