import { Link } from "react-router";
import type { TeamRecord } from "../../../../shared/conversation/index.ts";
import { Button, Tag } from "../../../ui-kit/index.ts";
import { AgentAvatar, useAgent } from "../../agents/index.ts";
import { expertPath } from "../../navigation.ts";
import styles from "../experts.module.css";
import { deleteTeam, removeTeam, summonTeam } from "./actions.ts";
import { useTeamDescription } from "./describe-team.ts";
import { t } from "./texts.ts";

interface OfTeam {
  readonly team: TeamRecord;
}

export function TeamPicture({ team, size }: OfTeam & { readonly size: number }) {
  const agent = useAgent(team.teamId);
  return agent && <AgentAvatar agent={agent} size={size} />;
}

/** One of the person's says where it comes from, and one of the market what it is for. */
export function TeamCard({ team, isMine }: OfTeam & { readonly isMine: boolean }) {
  const { teamId, displayName: name, creationSource, tags = [] } = team;
  const isOwn = creationSource === "user";
  return (
    <li className={styles.card}>
      <div className={styles.head}>
        <TeamPicture team={team} size={48} />
        <div className={styles.names}>
          <Link to={expertPath(teamId)} aria-label={t.cardName({ name })} title={name} className={styles.name}>
            {name}
          </Link>
          <div className={styles.tags}>
            {isMine ? (
              <Tag color={isOwn ? "blue" : "default"}>{isOwn ? t.own() : t.seed()}</Tag>
            ) : (
              tags.map(({ id, label }) => <Tag key={id}>{label}</Tag>)
            )}
          </div>
        </div>
      </div>
      <p className={styles.role}>{useTeamDescription(team)}</p>
      <div className={styles.actions}>
        <Button variant="link" onClick={() => summonTeam(team)}>
          {t.summon()}
        </Button>
        {isMine && (
          <Button variant="ghost" onClick={() => (isOwn ? deleteTeam(team) : removeTeam(team))}>
            {isOwn ? t.delete() : t.remove()}
          </Button>
        )}
      </div>
    </li>
  );
}
