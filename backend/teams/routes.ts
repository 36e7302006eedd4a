import { teamRecords } from "../agents/index.ts";
import type { Handlers } from "../base/index.ts";
import { deleteTeamMessage } from "./deleting.ts";
import { createTeam } from "./teams.ts";

export const TEAM_ROUTES = {
  teams: (backend) => ({ teams: teamRecords(backend) }),
  createTeam: (backend, { body }) => createTeam(backend, body),
  deleteTeamMessage(backend, { params, body }) {
    deleteTeamMessage(backend, params.id, body.target.messageId);
    return { ok: true };
  },
} satisfies Partial<Handlers>;
