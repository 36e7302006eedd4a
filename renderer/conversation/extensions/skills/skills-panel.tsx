import { useEffect } from "react";
import type { Skill } from "../../../../shared/conversation/index.ts";
import { Button, EmptyState, Switch, showDialog, Tag } from "../../../ui-kit/index.ts";
import { skillPath } from "../../base/index.ts";
import { Card, NotLoaded } from "../../screen-kit/index.ts";
import { ExtensionCards } from "../extension-cards.tsx";
import page from "../extensions.module.css";
import { SuggestionsButton } from "./evolution/index.ts";
import { deleteSkill, enableSkill, tryOutSkill } from "./skill-actions.ts";
import { SkillIcon } from "./skill-icon.tsx";
import { skillCatalogue } from "./skill-store.ts";
import { skillSourceLabel, t } from "./texts.ts";
import { UploadSkillModal } from "./upload/upload-dialog.tsx";

const addSkill = () => showDialog((close) => <UploadSkillModal onClose={close} />);

function AddButton() {
  return (
    <Button variant="primary" icon="add" onClick={addSkill}>
      {t.add()}
    </Button>
  );
}

export function SkillsPanel() {
  const { skills, status } = skillCatalogue.useCatalogue();
  // Another window may have changed the skills since they were loaded.
  useEffect(() => void skillCatalogue.refresh().catch(() => {}), []);
  if (status !== "ready") return <NotLoaded status={status} failure={t.loadFailed()} load={skillCatalogue.refresh} />;
  const isBuiltIn = (skill: Skill) => skill.source === "built-in";
  return (
    <ExtensionCards
      items={skills}
      label={t.view()}
      views={[
        { value: "all", label: t.all(), holds: () => true },
        { value: "own", label: t.own(), holds: (skill) => !isBuiltIn(skill) },
        { value: "builtIn", label: t.builtIn(), holds: isBuiltIn },
      ]}
      searchLabel={t.search()}
      textsOf={({ name, displayName, description }) => [name, displayName, description]}
      buttons={
        <>
          <SuggestionsButton />
          <AddButton />
        </>
      }
      empty={() => <EmptyState icon="skill" title={t.noneOwn()} description={t.noneOwnText()} className={page.empty} />}
    >
      {(skill) => <SkillCard key={skill.name} skill={skill} />}
    </ExtensionCards>
  );
}

/** The card of a skill. A click anywhere but on its controls opens the skill's page. */
function SkillCard({ skill }: { readonly skill: Skill }) {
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
