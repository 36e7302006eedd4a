import type { AgentRecord } from "../../../shared/conversation/index.ts";
import { Button, Tag } from "../../ui-kit/index.ts";
import { AgentAvatar, categoryLabel, categoryOf } from "../agents/index.ts";
import { editExpertPath, expertPath, navigateTo, newExpertPath } from "../base/index.ts";
import { summonAgent } from "../composer/index.ts";
import { Card } from "../screen-kit/index.ts";
import { deleteExpert } from "./actions.ts";
import { t } from "./texts.ts";

function ExpertTag({ expert }: { readonly expert: AgentRecord }) {
  return expert.source === "seed" ? <Tag>{t.seed()}</Tag> : <Tag color="blue">{categoryLabel(categoryOf(expert))}</Tag>;
}

/** Opens the form for changing an expert. Those from the market can't be changed, so the form creates a copy. */
export function changeExpert({ id, marketId }: AgentRecord): void {
  navigateTo(marketId === undefined ? editExpertPath(id) : newExpertPath(marketId));
}

/** The card of an expert. A click anywhere but on its buttons opens the expert's page. */
export function ExpertCard({ expert }: { readonly expert: AgentRecord }) {
  const { id, displayName, roleDescription, source, expert: isOfMarket } = expert;
  return (
    <Card
      picture={<AgentAvatar agent={expert} size={48} />}
      name={displayName}
      opens={expertPath(id)}
      badges={<ExpertTag expert={expert} />}
      text={roleDescription || t.noDescription()}
      actions={
        <>
          <Button variant="link" onClick={() => summonAgent(id)}>
            {t.summon()}
          </Button>
          <Button variant="ghost" onClick={() => changeExpert(expert)}>
            {isOfMarket ? t.customize() : t.edit()}
          </Button>
          {source !== "seed" && (
            <Button variant="ghost" onClick={() => deleteExpert(expert)}>
              {isOfMarket ? t.remove() : t.delete()}
            </Button>
          )}
        </>
      }
    />
  );
}
