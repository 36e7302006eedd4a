import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { AgentAvatar, useAgentsNamed } from "../../agents/index.ts";
import styles from "./toolbar.module.css";

const MOST_SHOWN = 4;

/** The members of a team side by side, or its own picture where it has one. */
export function MemberFaces({ team }: { readonly team: AgentRecord }) {
  const members = useAgentsNamed(team.memberIds);
  const shown = team.avatar || members.length === 0 ? [team] : members.slice(0, MOST_SHOWN);
  return (
    <span className={styles.faces}>
      {shown.map((face) => (
        <AgentAvatar key={face.id} agent={face} size={16} />
      ))}
    </span>
  );
}
