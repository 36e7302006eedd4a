import { useParams } from "react-router";
import { type AgentRecord, modelOfAgent } from "../../../shared/conversation/index.ts";
import { Button, Tooltip } from "../../ui-kit/index.ts";
import { AgentAvatar, categoryLabel, categoryOf, isTeam, useAgents } from "../agents/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { summonAgent } from "../composer/index.ts";
import { SkillCardGrid } from "../extensions/index.ts";
import { useModels } from "../models/index.ts";
import { ListScreen } from "../screen-kit/index.ts";
import { deleteExpert } from "./actions.ts";
import { changeExpert } from "./expert-card.tsx";
import styles from "./experts.module.css";
import { CONTEXT_LIMITS } from "./form/context-budget.tsx";
import { NamedExpert } from "./named-expert.tsx";
import { Item, Section } from "./section.tsx";
import { TeamScreen } from "./teams/team-screen.tsx";
import { t } from "./texts.ts";

function modelText(models: Parameters<typeof modelOfAgent>[0], expert: AgentRecord): string {
  const own = modelOfAgent(models, expert);
  if (own) return own.name;
  return expert.accountRef ? t.goneModel({ name: expert.defaultModel }) : t.threadModel();
}

function Expert({ expert }: { readonly expert: AgentRecord }) {
  const {
    id,
    displayName,
    roleDescription,
    personality,
    source,
    contextBudget,
    skills = [],
    requiredConnectors = [],
  } = expert;
  const { nickname, expert: isOfMarket } = expert;
  const isOwn = source !== "seed";
  const { models } = useModels();
  async function remove() {
    if (await deleteExpert(expert)) navigateTo(PATHS.experts, { replace: true });
  }
  const actions = (
    <>
      {isOwn && <Button onClick={remove}>{isOfMarket ? t.remove() : t.delete()}</Button>}
      <Button onClick={() => changeExpert(expert)}>{isOfMarket ? t.customize() : t.edit()}</Button>
      <Button variant="primary" onClick={() => summonAgent(id)}>
        {t.summon()}
      </Button>
    </>
  );
  return (
    <ListScreen
      trail={[{ to: PATHS.experts, label: t.title() }]}
      picture={<AgentAvatar agent={expert} size={56} />}
      title={displayName}
      description={
        isOwn ? `${isOfMarket ? t.ofMarket() : t.runtime()} · ${categoryLabel(categoryOf(expert))}` : t.seed()
      }
      actions={<div className={styles.buttons}>{actions}</div>}
    >
      <Section title={t.basics()}>
        <dl>
          <Item label={t.descriptionItem()}>
            <Tooltip content={roleDescription} side="top">
              <span className={styles.line}>{roleDescription || t.noDescription()}</span>
            </Tooltip>
          </Item>
        </dl>
      </Section>
      <Section title={t.abilities()}>
        <dl>
          {isOfMarket && nickname && <Item label={t.nickname()}>{nickname}</Item>}
          <Item label={t.mention()}>@{displayName}</Item>
          <Item label={t.model()}>{modelText(models, expert)}</Item>
          {expert.imageModel && <Item label={t.pictureModel()}>{expert.imageModel}</Item>}
          {requiredConnectors.length > 0 && <Item label={t.connectors()}>{requiredConnectors.join("、")}</Item>}
        </dl>
      </Section>
      {isOwn && (
        <>
          {skills.length > 0 && (
            <Section title={t.skills()}>
              <SkillCardGrid label={t.skills()} names={skills} />
            </Section>
          )}
          <Section title={t.persona()}>
            <p className={styles.persona}>{personality || t.noPersona()}</p>
          </Section>
          <Section title={t.budget()}>
            {contextBudget ? (
              <dl className={styles.limits}>
                {CONTEXT_LIMITS.map((limit) => (
                  <Item key={limit} label={t[limit]()}>
                    {contextBudget[limit].toLocaleString()}
                  </Item>
                ))}
              </dl>
            ) : (
              t.noLimit()
            )}
          </Section>
        </>
      )}
    </ListScreen>
  );
}

/** The page of an expert or a team. */
export function ExpertScreen() {
  const { expertId } = useParams();
  const team = useAgents().find((agent) => agent.id === expertId && isTeam(agent));
  if (team) return <TeamScreen key={team.id} teamId={team.id} />;
  return <NamedExpert>{(expert) => <Expert expert={expert} />}</NamedExpert>;
}
