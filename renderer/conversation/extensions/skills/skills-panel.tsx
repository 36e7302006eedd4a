import { useEffect, useState } from "react";
import type { Skill } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { Button, EmptyState, NoSearchResultsState, showDialog } from "../../../ui-kit/index.ts";
import { CardGrid } from "../../frame/card-grid.tsx";
import { NotLoaded } from "../../frame/not-loaded.tsx";
import { ExtensionPageActions } from "../page-actions.tsx";
import { SkillCard } from "./skill-card.tsx";
import { skillCatalogue } from "./skill-catalogue.ts";
import styles from "./skills.module.css";
import { t } from "./texts.ts";
import { UploadSkillModal } from "./upload/upload-dialog.tsx";

const KINDS = ["all", "own", "builtIn"] as const;
type Kind = (typeof KINDS)[number];

function isOfKind({ source }: Skill, kind: Kind): boolean {
  return kind === "all" || (kind === "builtIn") === (source === "built-in");
}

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
  const [kind, setKind] = useState<Kind>("all");
  const [search, setSearch] = useState("");
  // Another window may have changed them, and the list is short.
  useEffect(() => void skillCatalogue.refresh().catch(() => {}), []);
  if (status !== "ready") return <NotLoaded status={status} failure={t.loadFailed()} load={skillCatalogue.refresh} />;
  const ofKind = skills.filter((skill) => isOfKind(skill, kind));
  const found = ofKind.filter(({ name, displayName, description }) =>
    isFoundIn([name, displayName, description], search),
  );
  return (
    <>
      <ExtensionPageActions
        label={t.view()}
        items={KINDS.map((value) => ({ value, label: t[value]() }))}
        value={kind}
        onChange={setKind}
        search={search}
        onSearchChange={setSearch}
        searchLabel={t.search()}
      >
        <AddButton />
      </ExtensionPageActions>
      {found.length > 0 && (
        <CardGrid>
          {found.map((skill) => (
            <SkillCard key={skill.name} skill={skill} />
          ))}
        </CardGrid>
      )}
      {found.length === 0 && ofKind.length > 0 && (
        <NoSearchResultsState className={styles.empty} onClear={() => setSearch("")} />
      )}
      {ofKind.length === 0 && (
        <EmptyState icon="skill" title={t.noneOwn()} description={t.noneOwnText()} className={styles.empty} />
      )}
    </>
  );
}
