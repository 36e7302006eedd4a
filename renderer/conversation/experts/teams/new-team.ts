/** The entries of the form for a new team. They are kept when the dialog is closed, until the team is created. */
import { z } from "zod";
import { TEAM_MIN_MEMBERS, TeamDraftSchema } from "../../../../shared/conversation/index.ts";
import { NEW_TEAM, persistedTeamDrafts } from "../catalogues/index.ts";
import { t } from "./texts.ts";

const EnteredTeamSchema = z.object({
  displayName: z.string(),
  description: z.string(),
  summonPrompt: z.string(),
  /** The ids of the members, beginning with the leader. */
  members: z.array(z.string()),
});
export type EnteredTeam = z.infer<typeof EnteredTeamSchema>;

export const EMPTY_TEAM: EnteredTeam = { displayName: "", description: "", summonPrompt: "", members: [] };

/** The stored entries, without experts that have been deleted since. */
export function enteredTeam(expertIds: readonly string[]): EnteredTeam {
  const entered = EnteredTeamSchema.safeParse(persistedTeamDrafts.get(NEW_TEAM)).data ?? EMPTY_TEAM;
  return { ...entered, members: entered.members.filter((id) => expertIds.includes(id)) };
}

export function isUntouched(entered: EnteredTeam): boolean {
  return Object.values(entered).every(({ length }) => length === 0);
}

export function keepEnteredTeam(entered: EnteredTeam): void {
  if (isUntouched(entered)) persistedTeamDrafts.delete(NEW_TEAM);
  else persistedTeamDrafts.set(NEW_TEAM, { ...entered, selectionKey: entered.displayName });
}

export interface TeamProblems {
  readonly name?: string;
  readonly members?: string;
}

export function problemsOf({ displayName, members }: EnteredTeam): TeamProblems {
  const isNameGood = TeamDraftSchema.shape.displayName.safeParse(displayName).success;
  return {
    ...(!isNameGood && { name: displayName.trim() ? t.badName() : t.needsName() }),
    ...(members.length < TEAM_MIN_MEMBERS && { members: t.needsMembers({ n: TEAM_MIN_MEMBERS }) }),
  };
}
