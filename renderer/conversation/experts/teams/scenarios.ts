/** Kinds of work, each with the teams and experts that are good at it. */
import type { AgentRecord, TeamMemberRef } from "../../../../shared/conversation/index.ts";
import type { ExpertRecord } from "../../agents/index.ts";

interface Scenario {
  readonly id: string;
  readonly displayName: string;
  readonly description: string;
  readonly members: readonly TeamMemberRef[];
}

const team = (expertId: string): TeamMemberRef => ({ expertId, kind: "team" });
const expert = (expertId: string): TeamMemberRef => ({ expertId });

const SCENARIOS: readonly Scenario[] = [
  {
    id: "reporting",
    displayName: "汇报与总结",
    description: "从散乱的材料到一份报告，再到能直接讲的演示文稿。",
    members: [team("team-report"), team("team-deck"), expert("opus")],
  },
  {
    id: "bidding",
    displayName: "投标与方案",
    description: "对照要求写方案，交出去之前先挑一遍毛病。",
    members: [team("team-bid"), team("team-review")],
  },
  {
    id: "daily",
    displayName: "日常事务",
    description: "纪要、邮件、表格和小工具，随手交给合适的人。",
    members: [expert("ombrelvarn"), expert("codex"), expert("gemini")],
  },
];

export type ScenarioMember =
  { readonly kind: "agent"; readonly agent: AgentRecord } | { readonly kind: "market"; readonly expert: ExpertRecord };

export interface TeamScenario extends Omit<Scenario, "members"> {
  readonly members: readonly ScenarioMember[];
}

/** Completes the scenarios with those members that exist here. A scenario without any is left out. */
export function buildTeamScenarios(
  agents: readonly AgentRecord[],
  market: readonly ExpertRecord[],
  scenarios: readonly Scenario[] = SCENARIOS,
): TeamScenario[] {
  const memberOf = ({ expertId }: TeamMemberRef): ScenarioMember[] => {
    const agent = agents.find(({ id, marketId }) => id === expertId || marketId === expertId);
    if (agent) return [{ kind: "agent", agent }];
    const offered = market.find((one) => one.expertId === expertId);
    return offered ? [{ kind: "market", expert: offered }] : [];
  };
  return scenarios
    .map(({ members, ...scenario }) => ({ ...scenario, members: members.flatMap(memberOf) }))
    .filter(({ members }) => members.length > 0);
}
