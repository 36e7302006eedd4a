/** The experts of the market. When the person adds one, it becomes one of their own experts and can answer. */
import { useEffect, useState } from "react";
import type { AgentRecord } from "../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../shared/index.ts";
import { Button, Dialog, EmptyDataState, NoSearchResultsState, showDialog, Tag } from "../../ui-kit/index.ts";
import {
  AgentAvatar,
  categoryLabel,
  type ExpertRecord,
  expertCatalogue,
  useAgentCatalogue,
  useAgents,
} from "../agents/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { navigateTo, newExpertPath } from "../base/index.ts";
import { summonAgent } from "../composer/index.ts";
import { SkillCardGrid } from "../extensions/index.ts";
import { useModels } from "../models/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { Card, CardGrid, NotLoaded, SearchField } from "../screen-kit/index.ts";
import { changeExperts } from "./actions.ts";
import styles from "./experts.module.css";
import { draftFromMarket } from "./market-copy.ts";
import { Item } from "./section.tsx";
import { t } from "./texts.ts";

/**
 * The person's own expert that stands for one of the market. One with the same name counts too, because mentions must
 * be unique.
 */
function ownOf({ expertId, displayName }: ExpertRecord, agents: readonly AgentRecord[]): AgentRecord | undefined {
  return agents.find((agent) => agent.marketId === expertId || agent.displayName === displayName);
}

/**
 * Adds an expert of the market to the person's own. Returns undefined if that has failed; the person has then been
 * told.
 */
async function add(expert: ExpertRecord): Promise<AgentRecord | undefined> {
  const { expertId: marketId, nickname } = expert;
  const body = { ...draftFromMarket(expert, useModels.getState().models), nickname, marketId };
  try {
    return await changeExperts(callBackend("createExpert", { body }));
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.addFailed() });
    return undefined;
  }
}

/**
 * The person's own copy of an expert of the market, which is added if necessary. Returns undefined if that has failed;
 * the person has then been told.
 */
export async function takeFromMarket(expert: ExpertRecord): Promise<AgentRecord | undefined> {
  return ownOf(expert, useAgentCatalogue.getState().agents) ?? add(expert);
}

async function summon(expert: ExpertRecord): Promise<void> {
  const agent = await takeFromMarket(expert);
  if (agent) summonAgent(agent.id);
}

export function showMarketExpert(expert: ExpertRecord): void {
  const { displayName, roleDescription, personality, skills, requiredConnectors } = expert;
  void showDialog((close) => (
    <Dialog
      title={displayName}
      width={520}
      submitLabel={t.summon()}
      onSubmit={() => {
        close();
        void summon(expert);
      }}
      onClose={close}
    >
      <p className={styles.persona}>{roleDescription || t.noDescription()}</p>
      {personality && <p className={styles.persona}>{personality}</p>}
      {skills.length > 0 && <SkillCardGrid label={t.skills()} names={skills} />}
      {requiredConnectors.length > 0 && (
        <dl>
          <Item label={t.connectors()}>{requiredConnectors.join("、")}</Item>
        </dl>
      )}
    </Dialog>
  ));
}

function MarketCard({ expert }: { readonly expert: ExpertRecord }) {
  const isAdded = ownOf(expert, useAgents()) !== undefined;
  const [isBusy, setBusy] = useState(false);
  const during = (act: (expert: ExpertRecord) => Promise<unknown>) => async () => {
    setBusy(true);
    await act(expert);
    setBusy(false);
  };
  return (
    <Card
      picture={<AgentAvatar agent={expert} size={48} />}
      name={expert.displayName}
      opens={() => showMarketExpert(expert)}
      badges={
        <>
          <Tag color="blue">{categoryLabel(expert.category)}</Tag>
          {expert.visibility === "private" && <Tag>{t.private()}</Tag>}
        </>
      }
      text={expert.roleDescription || t.noDescription()}
      actions={
        <>
          <Button variant="link" disabled={isBusy} onClick={during(summon)}>
            {t.summon()}
          </Button>
          <Button variant="ghost" disabled={isBusy || isAdded} onClick={during(add)}>
            {isAdded ? t.added() : t.add()}
          </Button>
          <Button variant="ghost" onClick={() => navigateTo(newExpertPath(expert.expertId))}>
            {t.customize()}
          </Button>
        </>
      }
    />
  );
}

export function ExpertMarket() {
  const { experts, status } = expertCatalogue.useCatalogue();
  const [query, setQuery] = useState("");
  useEffect(expertCatalogue.follow, []);
  if (status !== "ready")
    return <NotLoaded status={status} failure={t.marketFailed()} load={expertCatalogue.refresh} />;
  const isSearching = query.trim() !== "";
  const found = experts.filter(({ displayName, nickname, roleDescription, category }) =>
    isFoundIn([displayName, nickname, roleDescription, categoryLabel(category)], query),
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
