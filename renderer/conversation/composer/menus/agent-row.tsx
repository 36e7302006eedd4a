import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { AgentAvatar, isTeam, useAgentsNamed } from "../../agents/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";

interface AgentSummaryProps {
  readonly agent: AgentRecord;
  /** Leaves out the mark of a team, because the list's heading says it already. */
  readonly isAmongTeams?: boolean;
  /** The description is shown in full in a tip beside the row. */
  readonly hasTip?: boolean;
}

export function AgentSummary({ agent, isAmongTeams = false, hasTip = false }: AgentSummaryProps) {
  const members = useAgentsNamed(agent.memberIds);
  const remark = agent.roleDescription || members.map(({ displayName }) => displayName).join("、");
  return (
    <>
      <AgentAvatar agent={agent} size={18} />
      <span className={menus.agent}>{agent.displayName}</span>
      <span className={menus.remark} title={hasTip ? undefined : remark}>
        {isTeam(agent) && !isAmongTeams ? `${t.team()} · ${remark}` : remark}
      </span>
    </>
  );
}
