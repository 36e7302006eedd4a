/** Lists the members of a thread's team. Its profile is completed by what is known about each member. */
import type { TeamMemberProfile } from "../../../shared/conversation/index.ts";

/** An entry of the team's profile. Missing or blank fields are taken from the known member. */
type TeamProfileEntry = Pick<TeamMemberProfile, "memberName"> & Partial<TeamMemberProfile>;

const filled = (text: string | undefined) => text?.trim() || undefined;

export function buildTeamMemberRoster(
  knownMembers: readonly TeamMemberProfile[],
  teamMembers: readonly TeamProfileEntry[],
): TeamMemberProfile[] {
  const byName = new Map(knownMembers.map((member) => [member.memberName, member]));
  const byExpert = new Map(knownMembers.map((member) => [member.expertId, member]));
  return teamMembers.map((entry) => {
    const { memberName, expertId, displayName, avatar, personality, isLeader } = entry;
    const known = byName.get(memberName) ?? byExpert.get(expertId ?? "");
    return {
      expertId: expertId ?? known?.expertId ?? memberName,
      memberName,
      displayName: filled(displayName) ?? known?.displayName.trim() ?? "",
      avatar: filled(avatar) ?? known?.avatar ?? "",
      personality: personality ?? known?.personality ?? "",
      isLeader: isLeader ?? known?.isLeader ?? false,
    };
  });
}
