/** The message list, with its bubbles and their timelines. */
export { StatusIcon, taskIcon } from "./activity/status-icon.tsx";
export { runStatusOf } from "./activity/summary.ts";
export { AgentAvatar } from "./agent-avatar.tsx";
export { MessageList } from "./message-list.tsx";
export { revealTask } from "./revealing.ts";
