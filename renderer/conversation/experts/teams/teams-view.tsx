import { useEffect, useState } from "react";
import type { TeamRecord } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { EmptyState, NoSearchResultsState } from "../../../ui-kit/index.ts";
import { teamCatalogue } from "../../agents/index.ts";
import { CardGrid, NotLoaded, SearchField } from "../../screen-kit/index.ts";
import styles from "../experts.module.css";
import { useSortedTeams } from "./own-teams.ts";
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

/** The person's teams, and below them those that can be added by summoning them. */
export function TeamsView() {
  const { teams, status } = teamCatalogue.useCatalogue();
  const [query, setQuery] = useState("");
  const found = teams.filter(({ displayName, description = "" }) => isFoundIn([displayName, description], query));
  const { mine, market } = useSortedTeams(found);
  useEffect(teamCatalogue.follow, []);
  if (status !== "ready") return <NotLoaded status={status} failure={t.loadFailed()} load={teamCatalogue.refresh} />;
  const isSearching = query.trim() !== "";
  return (
    <>
      <SearchField label={t.search()} query={query} onChange={setQuery} />
      {(mine.length > 0 || !isSearching) && <Group title={t.mine()} teams={mine} isMine />}
      {market.length > 0 && <Group title={t.market()} teams={market} />}
      {isSearching && mine.length + market.length === 0 && (
        <NoSearchResultsState className={styles.empty} onClear={() => setQuery("")} />
      )}
    </>
  );
}
