/** The message list, with its bubbles and their timelines. */
export { StatusIcon, taskIcon, type WorkStatus } from "./activity/status-icon.tsx";
export { formatDuration, runStatusOf } from "./activity/summary.ts";
export { answerOf } from "./activity/timeline.ts";
export { suppressFollowing } from "./disclosure.ts";
export { failureText } from "./error-report.ts";
export { MessageList } from "./message-list.tsx";
export { Reply } from "./reply.tsx";
export { awaitMessage, revealTask } from "./revealing.ts";
export { RewordedQuestion, sendReworded, stopRewording } from "./rewording.tsx";
export { sourceIdOf, splitAtSteeringBoundaries } from "./steering-split.ts";
export { deliveredPaths, StillMessage, shownTextOf } from "./still-message.tsx";
