import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { AgentAvatar, isTeam, useAgentsNamed } from "../../agents/index.ts";
import { t } from "../texts.ts";
import styles from "./menus.module.css";

interface AgentSummaryProps {
  readonly agent: AgentRecord;
  /** The heading above it says that it is a team. */
  readonly isAmongTeams?: boolean;
}

export function AgentSummary({ agent, isAmongTeams = false }: AgentSummaryProps) {
  const members = useAgentsNamed(agent.memberIds);
  const remark = agent.roleDescription || members.map(({ displayName }) => displayName).join("、");
  return (
    <>
      <AgentAvatar agent={agent} size={18} />
      <span className={styles.agent}>{agent.displayName}</span>
      <span className={styles.remark} title={remark}>
        {isTeam(agent) && !isAmongTeams ? `${t.team()} · ${remark}` : remark}
      </span>
    </>
  );
}
