import type { TeamRecord } from "../../../../shared/conversation/index.ts";
import { Button, Tag } from "../../../ui-kit/index.ts";
import { AgentAvatar, useAgent } from "../../agents/index.ts";
import { expertPath } from "../../base/index.ts";
import { Card } from "../../screen-kit/index.ts";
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

/** The card of a team. One of the person's shows its origin, and one of the market its purpose. */
export function TeamCard({ team, isMine }: OfTeam & { readonly isMine: boolean }) {
  const { teamId, displayName: name, creationSource, tags = [] } = team;
  const isOwn = creationSource === "user";
  return (
    <Card
      picture={<TeamPicture team={team} size={48} />}
      name={name}
      label={t.cardName({ name })}
      opens={expertPath(teamId)}
      badges={
        isMine ? (
          <Tag color={isOwn ? "blue" : "default"}>{isOwn ? t.own() : t.seed()}</Tag>
        ) : (
          tags.map(({ id, label }) => <Tag key={id}>{label}</Tag>)
        )
      }
      text={useTeamDescription(team)}
      actions={
        <>
          <Button variant="link" onClick={() => summonTeam(team)}>
            {t.summon()}
          </Button>
          {isMine && (
            <Button variant="ghost" onClick={() => (isOwn ? deleteTeam(team) : removeTeam(team))}>
              {isOwn ? t.delete() : t.remove()}
            </Button>
          )}
        </>
      }
    />
  );
}
