import { useEffect } from "react";
import { Link } from "react-router";
import type { AgentRecord, TeamMemberRef, TeamRecord } from "../../../../shared/conversation/index.ts";
import { Button, EmptyState, Tag, Tooltip } from "../../../ui-kit/index.ts";
import { AgentAvatar, teamCatalogue, useAgents } from "../../agents/index.ts";
import { expertPath, navigateTo, TEAMS_PATH } from "../../base/index.ts";
import { promptText } from "../../composer/index.ts";
import { ListScreen, PageLoadingFallback } from "../../screen-kit/index.ts";
import styles from "../experts.module.css";
import { Item, Section } from "../section.tsx";
import { t as experts } from "../texts.ts";
import { deleteTeam, removeTeam, summonTeam } from "./actions.ts";
import { useTeamDescription } from "./describe-team.ts";
import { useIsAdded } from "./own-teams.ts";
import { TeamPicture } from "./team-card.tsx";
import { t } from "./texts.ts";

interface MemberProps extends Pick<TeamMemberRef, "duty"> {
  readonly expert: AgentRecord;
  readonly leads: boolean;
}

function Member({ expert, duty = expert.roleDescription, leads }: MemberProps) {
  return (
    <li>
      <Link to={expertPath(expert.id)} className={styles.member}>
        <AgentAvatar agent={expert} size={32} />
        <span className={styles.line}>
          {expert.displayName} {leads && <Tag color="blue">{t.leader()}</Tag>}
        </span>
        <small className={styles.line} title={duty}>
          {duty || t.noDescription()}
        </small>
      </Link>
    </li>
  );
}

function Team({ team }: { readonly team: TeamRecord }) {
  const { displayName: name, creationSource, members } = team;
  const summonPrompt = promptText(team.summonPrompt ?? "");
  const agents = useAgents();
  const description = useTeamDescription(team);
  const isAdded = useIsAdded(team);
  const isOwn = creationSource === "user";
  const actions = (
    <div className={styles.buttons}>
      {isOwn && <Button onClick={() => deleteTeam(team)}>{t.delete()}</Button>}
      {!isOwn && isAdded && <Button onClick={() => removeTeam(team)}>{t.remove()}</Button>}
      <Button variant="primary" onClick={() => summonTeam(team)}>
        {t.summon()}
      </Button>
    </div>
  );
  return (
    <ListScreen
      trail={[{ to: TEAMS_PATH, label: experts.title() }]}
      picture={<TeamPicture team={team} size={56} />}
      title={name}
      description={`${isOwn ? t.own() : t.seed()} · ${t.teams()}`}
      actions={actions}
    >
      {summonPrompt && (
        <section className={styles.example}>
          <h2>{t.example()}</h2>
          <Tooltip content={summonPrompt}>
            <button
              type="button"
              aria-label={t.summonWithExample({ prompt: summonPrompt })}
              onClick={() => summonTeam(team)}
            >
              <span>{summonPrompt}</span>
            </button>
          </Tooltip>
        </section>
      )}
      <Section title={t.basics()}>
        <dl>
          <Item label={t.descriptionItem()}>{description}</Item>
          <Item label={t.mention()}>@{name}</Item>
        </dl>
      </Section>
      <Section title={t.members()}>
        <ul className={styles.members}>
          {members.map(({ expertId, duty }, at) => {
            const expert = agents.find(({ id }) => id === expertId);
            return expert && <Member key={expertId} expert={expert} duty={duty} leads={at === 0} />;
          })}
        </ul>
      </Section>
    </ListScreen>
  );
}

export function TeamScreen({ teamId }: { readonly teamId: string }) {
  const { teams, status } = teamCatalogue.useCatalogue();
  useEffect(teamCatalogue.follow, []);
  const team = teams.find((one) => one.teamId === teamId);
  if (team) return <Team team={team} />;
  if (status === "loading") return <PageLoadingFallback />;
  const action = <Button onClick={() => navigateTo(TEAMS_PATH)}>{experts.toList()}</Button>;
  return <EmptyState icon="users" title={t.missing()} action={action} />;
}
