/** Threads, their messages, and replies while they are written. */
export {
  allMessages,
  findMessage,
  messagePage,
  passagesContaining,
  removeMessage,
  saveMessage,
  streamingMessages,
  threadOfMessage,
  userMessage,
} from "./messages.ts";
export { Reply } from "./reply.ts";
export {
  allThreads,
  byThePerson,
  changeThread,
  createThread,
  findThread,
  isWorkedIn,
  projectsFolder,
  purgeThread,
  threadById,
} from "./threads.ts";
export { titleFrom, titleOfQuestion, titleWith } from "./title.ts";
