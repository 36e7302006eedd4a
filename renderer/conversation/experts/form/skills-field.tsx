import { useEffect, useState } from "react";
import { EXPERT_MAX_SKILLS, type Skill } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import {
  BatchCheckbox,
  Button,
  Dialog,
  EmptyState,
  NoSearchResultsState,
  showDialog,
  Tag,
} from "../../../ui-kit/index.ts";
import { SkillCardGrid, skillCatalogue } from "../../extensions/index.ts";
import { SearchField } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./form.module.css";

interface PickerProps {
  readonly chosen: readonly string[];
  readonly close: (chosen: readonly string[] | undefined) => void;
}

function SkillChoice({
  skill,
  isChosen,
  toggle,
}: {
  skill: Skill;
  isChosen: boolean;
  toggle: (() => void) | undefined;
}) {
  return (
    <li>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the box is a button */}
      <label className={styles.choice} data-chosen={isChosen} data-full={!toggle}>
        <BatchCheckbox checked={isChosen} label={skill.displayName} disabled={!toggle} onChange={() => toggle?.()} />
        <strong>{skill.displayName}</strong>
        {skill.source === "built-in" && <Tag>{t.seed()}</Tag>}
        <small>{skill.description}</small>
      </label>
    </li>
  );
}

function SkillPicker({ chosen: before, close }: PickerProps) {
  const { skills, status } = skillCatalogue.useCatalogue();
  const [chosen, setChosen] = useState(before);
  const [query, setQuery] = useState("");
  const offered = skills.filter(({ name, enabled }) => enabled || chosen.includes(name));
  const found = offered.filter(({ name, displayName, description }) =>
    isFoundIn([name, displayName, description], query),
  );
  const toggle = (name: string) =>
    setChosen((names) => (names.includes(name) ? names.filter((one) => one !== name) : [...names, name]));
  return (
    <Dialog
      title={t.pickSkills()}
      description={t.chosenSkills({ n: chosen.length, max: EXPERT_MAX_SKILLS })}
      width={700}
      className={styles.drawer}
      onClose={() => close(undefined)}
      onSubmit={() => close(chosen)}
    >
      <SearchField label={t.searchSkills()} query={query} onChange={setQuery} />
      {found.length > 0 && (
        <ul className={styles.choices}>
          {found.map((skill) => {
            const isChosen = chosen.includes(skill.name);
            const mayToggle = isChosen || chosen.length < EXPERT_MAX_SKILLS;
            const change = mayToggle ? () => toggle(skill.name) : undefined;
            return <SkillChoice key={skill.name} skill={skill} isChosen={isChosen} toggle={change} />;
          })}
        </ul>
      )}
      {found.length === 0 && offered.length > 0 && <NoSearchResultsState onClear={() => setQuery("")} />}
      {offered.length === 0 && status !== "loading" && <EmptyState icon="skill" title={t.noSkillsYet()} />}
    </Dialog>
  );
}

interface SkillsFieldProps {
  readonly names: readonly string[];
  readonly onChange: (names: string[]) => void;
}

/** What the expert always works by. */
export function SkillsField({ names, onChange }: SkillsFieldProps) {
  useEffect(() => skillCatalogue.follow(), []);
  async function pick() {
    const chosen = await showDialog<readonly string[] | undefined>((close) => (
      <SkillPicker chosen={names} close={close} />
    ));
    if (chosen) onChange([...chosen]);
  }
  return (
    <section aria-label={t.skills()} className={styles.section}>
      <div>
        <h2>{t.skills()}</h2>
        <p className={styles.remark}>{t.skillsText()}</p>
      </div>
      {names.length > 0 && (
        <SkillCardGrid
          label={t.skills()}
          names={names}
          onRemove={(name) => onChange(names.filter((one) => one !== name))}
        />
      )}
      <Button icon="add" className={styles.pick} onClick={pick}>
        {t.addSkills()}
      </Button>
    </section>
  );
}
