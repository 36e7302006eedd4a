/** The actions on teams. Each reports its own failure, except `createTeam`. */
import type { TeamDraft, TeamRecord } from "../../../../shared/conversation/index.ts";
import { confirm, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { navigateTo, TEAMS_PATH } from "../../base/index.ts";
import { summonAgent } from "../../composer/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { changeExperts } from "../actions.ts";
import { addTeam, takeTeamAway } from "./own-teams.ts";
import { t } from "./texts.ts";

const DONE_MS = 2600;
const CREATED_MS = 5000;

/**
 * Opens a new thread with a team and its example question. A team from the market thereby becomes one of the person's.
 */
export function summonTeam(team: TeamRecord): void {
  if (team.creationSource === "preset") addTeam(team);
  summonAgent(team.teamId, team.summonPrompt?.trim() ?? "");
}

/** Creates a team. Throws when the backend refuses. */
export async function createTeam(draft: TeamDraft): Promise<void> {
  const team = await changeExperts(callBackend("createTeam", { body: draft }));
  navigateTo(TEAMS_PATH, { replace: true });
  toast(t.created({ name: team.displayName }), {
    title: t.createdTitle(),
    tone: "success",
    duration: CREATED_MS,
    action: { label: t.summon(), run: () => summonTeam(team) },
  });
}

export async function deleteTeam({ teamId, displayName: name }: TeamRecord): Promise<void> {
  const question = {
    title: t.deleteTitle(),
    message: t.deleteText({ name }),
    confirmLabel: t.delete(),
    cancelLabel: t.cancel(),
    danger: true,
  };
  if (!(await confirm(question))) return;
  try {
    await changeExperts(callBackend("deleteAgent", { params: { id: teamId } }));
  } catch (error) {
    return reportErrorToast(error, {
      fallbackTitle: t.deleteFailed(),
      fallbackMessage: t.deleteFailedText(),
      duration: DONE_MS,
    });
  }
  navigateTo(TEAMS_PATH, { replace: true });
  toast(t.deleted({ name }), { title: t.deletedTitle(), tone: "success", duration: DONE_MS });
}

/** Removes a team from the market from the person's teams. */
export async function removeTeam(team: TeamRecord): Promise<void> {
  const { displayName: name } = team;
  const question = {
    title: t.removeTitle(),
    message: t.removeText({ name }),
    confirmLabel: t.remove(),
    cancelLabel: t.cancel(),
  };
  if (!(await confirm(question))) return;
  takeTeamAway(team);
  navigateTo(TEAMS_PATH, { replace: true });
  toast(t.removed({ name }), { title: t.removedTitle(), tone: "success", duration: DONE_MS });
}
