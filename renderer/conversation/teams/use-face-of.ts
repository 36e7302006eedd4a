import type { TeamMemberProfile } from "../../../shared/conversation/index.ts";
import { useAgentFaces } from "../agents/index.ts";

/** A member looks as it did when the run began, in the colours that its agent has everywhere. */
export function useFaceOf() {
  const agents = useAgentFaces();
  return (profile: TeamMemberProfile) => {
    const color = agents.find(({ id }) => id === profile.expertId)?.color;
    return color ? { ...profile, color } : profile;
  };
}
