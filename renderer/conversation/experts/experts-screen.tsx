import { useState } from "react";
import { useSearchParams } from "react-router";
import {
  type AgentRecord,
  DEFAULT_AGENT_ID,
  EXPERT_CATEGORIES,
  type ExpertCategory,
} from "../../../shared/conversation/index.ts";
import { isFoundIn, isOneOf } from "../../../shared/index.ts";
import {
  Button,
  EmptyDataState,
  IconButton,
  NoSearchResultsState,
  SegmentedControl,
  Select,
} from "../../ui-kit/index.ts";
import { categoryLabel, categoryOf, isTeam, refreshAgents, useAgentCatalogue } from "../agents/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { CardGrid, ListScreen, NotLoaded, SearchField } from "../screen-kit/index.ts";
import { ExpertCard } from "./expert-card.tsx";
import styles from "./experts.module.css";
import { ExpertMarket } from "./market.tsx";
import { showTeamDialog } from "./teams/team-dialog.tsx";
import { TeamsView } from "./teams/teams-view.tsx";
import { t as teams } from "./teams/texts.ts";
import { t } from "./texts.ts";

interface Filter {
  readonly query: string;
  readonly source: AgentRecord["source"] | "all";
  readonly category: ExpertCategory | "all";
}
const NO_FILTER: Filter = { query: "", source: "all", category: "all" };

function isFound({ query, source, category }: Filter, expert: AgentRecord): boolean {
  return (
    (source === "all" || (source === expert.source && !expert.expert)) &&
    (category === "all" || category === categoryOf(expert)) &&
    isFoundIn([expert.displayName, expert.nickname ?? "", expert.roleDescription], query)
  );
}

function Toolbar({ filter, onChange }: { readonly filter: Filter; readonly onChange: (filter: Filter) => void }) {
  const [isLoading, setLoading] = useState(false);
  async function refresh() {
    setLoading(true);
    await refreshAgents().catch((error) => reportErrorToast(error, { fallbackTitle: t.loadFailed() }));
    setLoading(false);
  }
  return (
    <div className={styles.toolbar}>
      <Select
        label={t.filterSource()}
        width={128}
        value={filter.source}
        options={[
          { value: "all", label: t.allSources() },
          { value: "seed", label: t.seed() },
          { value: "runtime", label: t.runtime() },
        ]}
        onChange={(source) => onChange({ ...filter, source })}
      />
      <Select
        label={t.filterCategory()}
        width={128}
        value={filter.category}
        options={[
          { value: "all", label: t.allCategories() },
          ...EXPERT_CATEGORIES.map((value) => ({ value, label: categoryLabel(value) })),
        ]}
        onChange={(category) => onChange({ ...filter, category })}
      />
      <SearchField label={t.search()} query={filter.query} onChange={(query) => onChange({ ...filter, query })} />
      <IconButton icon="refresh" label={t.refresh()} disabled={isLoading} onClick={refresh} />
    </div>
  );
}

function Experts() {
  const { agents, status } = useAgentCatalogue();
  const [filter, setFilter] = useState(NO_FILTER);
  if (status !== "ready") return <NotLoaded status={status} failure={t.loadFailed()} load={refreshAgents} />;
  const found = agents.filter((expert) => !isTeam(expert) && isFound(filter, expert));
  const builtIn = found.filter(({ source }) => source === "seed");
  const own = found.filter((expert) => !builtIn.includes(expert)).reverse();
  // The default agent comes first.
  builtIn.sort((a, b) => Number(b.id === DEFAULT_AGENT_ID) - Number(a.id === DEFAULT_AGENT_ID));
  const isFiltered = filter.query.trim() !== "" || filter.source !== "all" || filter.category !== "all";
  return (
    <>
      <Toolbar filter={filter} onChange={setFilter} />
      {found.length > 0 ? (
        <CardGrid label={t.title()}>
          {[...own, ...builtIn].map((expert) => (
            <ExpertCard key={expert.id} expert={expert} />
          ))}
        </CardGrid>
      ) : isFiltered ? (
        <NoSearchResultsState className={styles.empty} onClear={() => setFilter(NO_FILTER)} />
      ) : (
        <EmptyDataState title={t.none()} />
      )}
    </>
  );
}

const VIEWS = ["mine", "teams", "market"] as const;
type View = (typeof VIEWS)[number];

export function ExpertsScreen() {
  const hasMarket = useOffers("expertMarket");
  const [search, setSearch] = useSearchParams();
  const wanted = search.get("view");
  const view = isOneOf(wanted, VIEWS) && (hasMarket || wanted !== "market") ? wanted : "mine";
  const create = (
    <Button
      variant="primary"
      icon="add"
      onClick={() => (view === "teams" ? showTeamDialog() : navigateTo(PATHS.newExpert))}
    >
      {view === "teams" ? teams.create() : t.create()}
    </Button>
  );
  const labels: Record<View, string> = { mine: t.mine(), teams: teams.teams(), market: t.market() };
  return (
    <ListScreen
      title={t.title()}
      description={view === "teams" ? teams.description() : t.description()}
      actions={create}
      isWide
    >
      <SegmentedControl
        label={t.title()}
        value={view}
        items={VIEWS.filter((value) => hasMarket || value !== "market").map((value) => ({
          value,
          label: labels[value],
        }))}
        onChange={(next) => setSearch(next === "mine" ? {} : { view: next }, { replace: true })}
        className={styles.views}
      />
      {view === "mine" && <Experts />}
      {view === "teams" && <TeamsView />}
      {view === "market" && <ExpertMarket />}
    </ListScreen>
  );
}
