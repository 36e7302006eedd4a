/** The experts of the market. One that is added becomes the person's own, which answers and can be changed like any. */
import { useEffect, useState } from "react";
import { isFoundIn } from "../../../shared/index.ts";
import { Button, Dialog, EmptyDataState, NoSearchResultsState, Tag } from "../../ui-kit/index.ts";
import { AgentAvatar, categoryLabel, type ExpertRecord, expertCatalogue, useAgents } from "../agents/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { navigateTo, newExpertPath } from "../base/index.ts";
import { summonAgent } from "../composer/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { Card, CardGrid, NotLoaded, SearchField } from "../screen-kit/index.ts";
import { changeExperts } from "./actions.ts";
import styles from "./experts.module.css";
import { draftFromMarket } from "./market-copy.ts";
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
    <>
      <Card
        picture={<AgentAvatar agent={expert} size={48} />}
        name={expert.displayName}
        opens={() => setShown(true)}
        badges={<Tag color="blue">{categoryLabel(expert.category)}</Tag>}
        text={expert.roleDescription || t.noDescription()}
        actions={
          <>
            <Button variant="link" disabled={isAdding} onClick={summon}>
              {t.summon()}
            </Button>
            <Button variant="ghost" disabled={isAdding || own !== undefined} onClick={add}>
              {own ? t.added() : t.add()}
            </Button>
            <Button variant="ghost" onClick={customize}>
              {t.customize()}
            </Button>
          </>
        }
      />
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
    </>
  );
}

export function ExpertMarket() {
  const { experts, status } = expertCatalogue.useCatalogue();
  const [query, setQuery] = useState("");
  useEffect(expertCatalogue.follow, []);
  if (status !== "ready")
    return <NotLoaded status={status} failure={t.marketFailed()} load={expertCatalogue.refresh} />;
  const isSearching = query.trim() !== "";
  const found = experts.filter(({ displayName, roleDescription, category }) =>
    isFoundIn([displayName, roleDescription, categoryLabel(category)], query),
  );
  return (
    <>
      <SearchField label={t.search()} query={query} onChange={setQuery} />
      <CardGrid label={t.market()}>
        {found.map((expert) => (
          <MarketCard key={expert.expertId} expert={expert} />
        ))}
      </CardGrid>
      {found.length === 0 && isSearching && (
        <NoSearchResultsState className={styles.empty} onClear={() => setQuery("")} />
      )}
      {found.length === 0 && !isSearching && <EmptyDataState title={t.noneInMarket()} />}
    </>
  );
}
