import type { Skill } from "../../../../shared/conversation/index.ts";
import { Button, Switch, Tag } from "../../../ui-kit/index.ts";
import { skillPath } from "../../base/index.ts";
import { Card } from "../../screen-kit/index.ts";
import { deleteSkill, enableSkill, tryOutSkill } from "./skill-actions.ts";
import { SkillIcon } from "./skill-icon.tsx";
import { skillSourceLabel, t } from "./texts.ts";

/** All of it but its controls leads to the skill's page. */
export function SkillCard({ skill }: { readonly skill: Skill }) {
  const { name, displayName, description, source, enabled } = skill;
  const isBuiltIn = source === "built-in";
  return (
    <Card
      picture={<SkillIcon skill={skill} />}
      name={displayName}
      opens={skillPath(name)}
      badges={<Tag color={isBuiltIn ? "default" : "blue"}>{skillSourceLabel(source)}</Tag>}
      toggle={
        <Switch
          aria-label={t.enable({ name: displayName })}
          checked={enabled}
          onChange={(checked) => enableSkill(skill, checked)}
        />
      }
      isOff={!enabled}
      text={description || t.noDescription()}
      actions={
        <>
          <Button variant="link" disabled={!enabled} onClick={() => tryOutSkill(skill)}>
            {t.use()}
          </Button>
          {!isBuiltIn && (
            <Button variant="ghost" onClick={() => deleteSkill(skill)}>
              {t.delete()}
            </Button>
          )}
        </>
      }
    />
  );
}
