import { withoutTeamMessage } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { findMessage, saveMessage, threadOfMessage } from "../threads/index.ts";

/** Hides something that a member wrote. `carrierId` names the team's reply, which keeps the rest. */
export function deleteTeamMessage(backend: Backend, carrierId: string, messageId: string): void {
  const { store } = backend;
  const message = findMessage(store, carrierId);
  const threadId = threadOfMessage(store, carrierId);
  if (!message?.extra?.teamRun || !threadId) refuse("NOT_FOUND");
  if (message.isStreaming) refuse("TURN_RUNNING");
  saveMessage(store, threadId, withoutTeamMessage(message, messageId));
}
