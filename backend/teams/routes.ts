import { withoutTeamMessage } from "../../shared/conversation/index.ts";
import { teamRecords } from "../agents/index.ts";
import { type Backend, type Handlers, refuse } from "../base/index.ts";
import { findMessage, saveMessage, threadOfMessage } from "../threads/index.ts";
import { createTeam } from "./teams.ts";

export const TEAM_ROUTES = {
  teams: (backend) => ({ teams: teamRecords(backend) }),
  createTeam: (backend, { body }) => createTeam(backend, body),
  deleteTeamMessage(backend, { params, body }) {
    deleteTeamMessage(backend, params.id, body.target.messageId);
    return { ok: true };
  },
} satisfies Partial<Handlers>;

/** Hides an entry of a member. `carrierId` is the team's reply with all entries. */
function deleteTeamMessage(backend: Backend, carrierId: string, messageId: string): void {
  const { store } = backend;
  const message = findMessage(store, carrierId);
  const threadId = threadOfMessage(store, carrierId);
  if (!message?.extra?.teamRun || !threadId) refuse("NOT_FOUND");
  if (message.isStreaming) refuse("TURN_RUNNING");
  saveMessage(store, threadId, withoutTeamMessage(message, messageId));
}
