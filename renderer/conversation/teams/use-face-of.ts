import type { TeamMemberProfile } from "../../../shared/conversation/index.ts";
import { useAgentFaces } from "../agents/index.ts";

/**
 * Returns a function for the look of members. Name and picture are those from the run's beginning, and the colours
 * those of the agent.
 */
export function useFaceOf() {
  const agents = useAgentFaces();
  return (profile: TeamMemberProfile) => {
    const color = agents.find(({ id }) => id === profile.expertId)?.color;
    return color ? { ...profile, color } : profile;
  };
}
