import { useAgentsNamed } from "./agent-catalogue.ts";
import { AvatarGroup } from "./avatar-group.tsx";
import { type Participant, ParticipantAvatar } from "./participant-avatar.tsx";

interface AgentAvatarProps {
  readonly agent: Participant;
  readonly size: number;
  readonly className?: string;
}

/**
 * The picture of an agent. A team without one is shown by its members. Assistive technology ignores it, since the name
 * stands beside it.
 */
export function AgentAvatar(props: AgentAvatarProps) {
  return <ParticipantAvatar {...props} fallback={props.agent.memberIds?.length && <TeamAvatar {...props} />} />;
}

function TeamAvatar(props: AgentAvatarProps) {
  const members = useAgentsNamed(props.agent.memberIds);
  return members.length > 0 ? <AvatarGroup agents={members} size={props.size} /> : <ParticipantAvatar {...props} />;
}
