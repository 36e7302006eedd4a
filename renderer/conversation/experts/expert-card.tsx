import { Link } from "react-router";
import type { AgentRecord } from "../../../shared/conversation/index.ts";
import { Button, Tag } from "../../ui-kit/index.ts";
import { AgentAvatar, categoryLabel, categoryOf } from "../agents/index.ts";
import { summonAgent } from "../composer/index.ts";
import { editExpertPath, expertPath, navigateTo } from "../navigation.ts";
import { deleteExpert } from "./actions.ts";
import styles from "./experts.module.css";
import { t } from "./texts.ts";

function ExpertTag({ expert }: { readonly expert: AgentRecord }) {
  return expert.source === "seed" ? <Tag>{t.seed()}</Tag> : <Tag color="blue">{categoryLabel(categoryOf(expert))}</Tag>;
}

/** All of it but its buttons leads to the expert's page. */
export function ExpertCard({ expert }: { readonly expert: AgentRecord }) {
  const { id, displayName, roleDescription, source } = expert;
  return (
    <li className={styles.card}>
      <div className={styles.head}>
        <AgentAvatar agent={expert} size={48} />
        <div className={styles.names}>
          <Link to={expertPath(id)} title={displayName} className={styles.name}>
            {displayName}
          </Link>
          <ExpertTag expert={expert} />
        </div>
      </div>
      <p className={styles.role}>{roleDescription || t.noDescription()}</p>
      <div className={styles.actions}>
        <Button variant="link" onClick={() => summonAgent(id)}>
          {t.summon()}
        </Button>
        <Button variant="ghost" onClick={() => navigateTo(editExpertPath(id))}>
          {t.edit()}
        </Button>
        {source !== "seed" && (
          <Button variant="ghost" onClick={() => deleteExpert(expert)}>
            {t.delete()}
          </Button>
        )}
      </div>
    </li>
  );
}
