import { useEffect, useState } from "react";
import type { TeamRecord } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { EmptyState, NoSearchResultsState } from "../../../ui-kit/index.ts";
import { expertCatalogue, teamCatalogue, useAgents } from "../../agents/index.ts";
import { useOffers } from "../../backend-access/index.ts";
import { CardGrid, NotLoaded, SearchField } from "../../screen-kit/index.ts";
import styles from "../experts.module.css";
import { useSortedTeams } from "./own-teams.ts";
import { ScenarioCard } from "./scenario-card.tsx";
import { buildTeamScenarios, type TeamScenario } from "./scenarios.ts";
import { TeamCard } from "./team-card.tsx";
import { t } from "./texts.ts";

interface GroupProps {
  readonly title: string;
  readonly teams: readonly TeamRecord[];
  readonly isMine?: boolean;
}

function Group({ title, teams, isMine = false }: GroupProps) {
  return (
    <section aria-label={title} className={styles.group}>
      <h2>{title}</h2>
      {teams.length > 0 ? (
        <CardGrid>
          {teams.map((team) => (
            <TeamCard key={team.teamId} team={team} isMine={isMine} />
          ))}
        </CardGrid>
      ) : (
        <EmptyState title={t.noneTitle()} description={t.noneText()} className={styles.none} />
      )}
    </section>
  );
}

function useScenarios(query: string): readonly TeamScenario[] {
  const hasMarket = useOffers("expertMarket");
  const { experts } = expertCatalogue.useCatalogue();
  useEffect(() => (hasMarket ? expertCatalogue.follow() : undefined), [hasMarket]);
  return buildTeamScenarios(useAgents(), experts).filter(({ displayName, description }) =>
    isFoundIn([displayName, description], query),
  );
}

function Scenarios({ scenarios }: { readonly scenarios: readonly TeamScenario[] }) {
  return (
    <section aria-label={t.scenarios()} className={styles.group}>
      <h2>{t.scenarios()}</h2>
      <CardGrid>
        {scenarios.map((scenario) => (
          <ScenarioCard key={scenario.id} scenario={scenario} />
        ))}
      </CardGrid>
    </section>
  );
}

/** The person's teams, and below them the teams of the market, which are added when they are used. */
export function TeamsView() {
  const { teams, status } = teamCatalogue.useCatalogue();
  const [query, setQuery] = useState("");
  const found = teams.filter(({ displayName, description = "" }) => isFoundIn([displayName, description], query));
  const { mine, market } = useSortedTeams(found);
  const scenarios = useScenarios(query);
  useEffect(teamCatalogue.follow, []);
  if (status !== "ready") return <NotLoaded status={status} failure={t.loadFailed()} load={teamCatalogue.refresh} />;
  const isSearching = query.trim() !== "";
  return (
    <>
      <SearchField label={t.search()} query={query} onChange={setQuery} />
      {(mine.length > 0 || !isSearching) && <Group title={t.mine()} teams={mine} isMine />}
      {market.length > 0 && <Group title={t.market()} teams={market} />}
      {scenarios.length > 0 && <Scenarios scenarios={scenarios} />}
      {isSearching && mine.length + market.length + scenarios.length === 0 && (
        <NoSearchResultsState className={styles.empty} onClear={() => setQuery("")} />
      )}
    </>
  );
}
