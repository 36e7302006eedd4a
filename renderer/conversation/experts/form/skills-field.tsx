import { useEffect, useState } from "react";
import { EXPERT_MAX_SKILLS, type Skill } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import {
  BatchCheckbox,
  Button,
  Dialog,
  EmptyState,
  NoSearchResultsState,
  SegmentedControl,
  showDialog,
  Tag,
} from "../../../ui-kit/index.ts";
import { useOffers } from "../../backend-access/index.ts";
import { installFromTeam, resourceCatalogue, SkillCardGrid, skillCatalogue } from "../../extensions/index.ts";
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

const SKILL_SOURCES = ["all", "own", "builtIn"] as const;
type SkillSource = (typeof SKILL_SOURCES)[number];

/** The skills that the person's organisation shares, and that they haven't installed yet. */
function TeamSkills() {
  const hasTeam = useOffers("teamResources");
  const { resources } = resourceCatalogue.useCatalogue();
  const [installing, setInstalling] = useState("");
  useEffect(() => (hasTeam ? resourceCatalogue.follow() : undefined), [hasTeam]);
  const missing = hasTeam ? resources.filter(({ kind, installed }) => kind === "skill" && !installed) : [];
  if (missing.length === 0) return null;
  return (
    <section aria-label={t.teamSkills()} className={styles.section}>
      <h3>{t.teamSkills()}</h3>
      <ul className={styles.choices}>
        {missing.map((resource) => (
          <li key={resource.id} className={styles.choice}>
            <strong>{resource.displayName}</strong>
            <Button
              variant="link"
              loading={installing === resource.id}
              disabled={installing !== ""}
              onClick={async () => {
                setInstalling(resource.id);
                await installFromTeam(resource);
                setInstalling("");
              }}
            >
              {t.install()}
            </Button>
            <small>{resource.description}</small>
          </li>
        ))}
      </ul>
    </section>
  );
}

function SkillPicker({ chosen: before, close }: PickerProps) {
  const { skills, status } = skillCatalogue.useCatalogue();
  const [chosen, setChosen] = useState(before);
  const [query, setQuery] = useState("");
  const [source, setSource] = useState<SkillSource>("all");
  const [category, setCategory] = useState("");
  const offered = skills.filter(({ name, enabled }) => enabled || chosen.includes(name));
  const ofSource = offered.filter(
    (skill) => source === "all" || (skill.source === "built-in") === (source === "builtIn"),
  );
  const categories = [...new Set(ofSource.map((skill) => skill.category ?? ""))].filter(Boolean);
  const isWhole = !categories.includes(category);
  const found = ofSource.filter(
    ({ name, displayName, description, category: own }) =>
      (isWhole || own === category) && isFoundIn([name, displayName, description], query),
  );
  function clear() {
    setQuery("");
    setCategory("");
    setSource("all");
  }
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
      <SegmentedControl
        label={t.skillSource()}
        className={styles.sources}
        itemWidth={72}
        value={source}
        items={SKILL_SOURCES.map((value) => ({ value, label: t[value]() }))}
        onChange={setSource}
      />
      {categories.length > 1 && (
        <fieldset className={styles.categories} aria-label={t.filterCategory()}>
          {["", ...categories].map((value) => (
            <button
              key={value}
              type="button"
              aria-pressed={value === category || (!value && isWhole)}
              onClick={() => setCategory(value)}
            >
              {value || t.allCategories()}
            </button>
          ))}
        </fieldset>
      )}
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
      {found.length === 0 && offered.length > 0 && <NoSearchResultsState onClear={clear} />}
      <TeamSkills />
      {offered.length === 0 && status !== "loading" && <EmptyState icon="skill" title={t.noSkillsYet()} />}
    </Dialog>
  );
}

interface SkillsFieldProps {
  readonly names: readonly string[];
  readonly onChange: (names: string[]) => void;
}

/** The skills that the expert always uses. */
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
