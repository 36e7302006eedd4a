/** The experts of the market. One that is added becomes the person's own, which answers and can be changed like any. */
import { useEffect, useState } from "react";
import { isFoundIn } from "../../../shared/index.ts";
import { Button, Dialog, EmptyDataState, NoSearchResultsState, Tag } from "../../ui-kit/index.ts";
import { AgentAvatar, categoryLabel, type ExpertRecord, expertCatalogue, useAgents } from "../agents/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { summonAgent } from "../composer/index.ts";
import { navigateTo, newExpertPath } from "../navigation.ts";
import { reportErrorToast } from "../notices/index.ts";
import { changeExperts } from "./actions.ts";
import styles from "./experts.module.css";
import { draftFromMarket } from "./market-copy.ts";
import { NotLoaded } from "./not-loaded.tsx";
import { SearchField } from "./search-field.tsx";
import { t } from "./texts.ts";

function MarketCard({ expert }: { readonly expert: ExpertRecord }) {
  const own = useAgents().find(({ displayName }) => displayName === expert.displayName);
  const [isShown, setShown] = useState(false);
  const [isAdding, setAdding] = useState(false);
  async function add() {
    setAdding(true);
    const added = await changeExperts(callBackend("createExpert", { body: draftFromMarket(expert) })).catch((error) =>
      reportErrorToast(error, { fallbackTitle: t.addFailed() }),
    );
    setAdding(false);
    return added;
  }
  async function summon() {
    const agent = own ?? (await add());
    if (agent) summonAgent(agent.id);
  }
  const customize = () => navigateTo(newExpertPath(expert.expertId));
  return (
    <li className={styles.card}>
      <div className={styles.head}>
        <AgentAvatar agent={expert} size={48} />
        <div className={styles.names}>
          <button type="button" title={expert.displayName} className={styles.name} onClick={() => setShown(true)}>
            {expert.displayName}
          </button>
          <Tag color="blue">{categoryLabel(expert.category)}</Tag>
        </div>
      </div>
      <p className={styles.role}>{expert.roleDescription || t.noDescription()}</p>
      <div className={styles.actions}>
        <Button variant="link" disabled={isAdding} onClick={summon}>
          {t.summon()}
        </Button>
        <Button variant="ghost" disabled={isAdding || own !== undefined} onClick={add}>
          {own ? t.added() : t.add()}
        </Button>
        <Button variant="ghost" onClick={customize}>
          {t.customize()}
        </Button>
      </div>
      {isShown && (
        <Dialog
          title={expert.displayName}
          width={520}
          submitLabel={t.summon()}
          onSubmit={summon}
          onClose={() => setShown(false)}
        >
          <p className={styles.persona}>{expert.roleDescription || t.noDescription()}</p>
          {expert.personality && <p className={styles.persona}>{expert.personality}</p>}
        </Dialog>
      )}
    </li>
  );
}

export function ExpertMarket() {
  const { experts, status } = expertCatalogue.useCatalogue();
  const [query, setQuery] = useState("");
  useEffect(expertCatalogue.follow, []);
  if (status !== "ready")
    return <NotLoaded status={status} failure={t.marketFailed()} refresh={expertCatalogue.refresh} />;
  const isSearching = query.trim() !== "";
  const found = experts.filter(({ displayName, roleDescription, category }) =>
    isFoundIn([displayName, roleDescription, categoryLabel(category)], query),
  );
  return (
    <>
      <SearchField query={query} onChange={setQuery} />
      <ul aria-label={t.market()} className={styles.grid}>
        {found.map((expert) => (
          <MarketCard key={expert.expertId} expert={expert} />
        ))}
      </ul>
      {found.length === 0 && isSearching && (
        <NoSearchResultsState className={styles.empty} onClear={() => setQuery("")} />
      )}
      {found.length === 0 && !isSearching && <EmptyDataState title={t.noneInMarket()} />}
    </>
  );
}
