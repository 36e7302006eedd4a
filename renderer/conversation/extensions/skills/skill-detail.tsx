import { type ReactNode, useCallback, useEffect, useState } from "react";
import type { Skill, SkillDetail } from "../../../../shared/conversation/index.ts";
import { Button, EmptyState, Switch } from "../../../ui-kit/index.ts";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import { navigateTo, SKILLS_PATH } from "../../base/index.ts";
import { describeError } from "../../notices/index.ts";
import { ListScreen, PageLoadingFallback } from "../../screen-kit/index.ts";
import page from "../extensions.module.css";
import { t as extensions } from "../texts.ts";
import { deleteSkill, enableSkill, tryOutSkill } from "./skill-actions.ts";
import { SkillFiles } from "./skill-files.tsx";
import { SkillIcon } from "./skill-icon.tsx";
import { skillCatalogue } from "./skill-store.ts";
import styles from "./skills.module.css";
import { skillSourceLabel, t } from "./texts.ts";

function SkillDetailField({ label, value }: { readonly label: string; readonly value: ReactNode }) {
  return (
    <div className={styles.field}>
      <span>{label}</span>
      {typeof value === "string" ? <p>{value}</p> : value}
    </div>
  );
}

function Actions({ skill }: { readonly skill: Skill }) {
  async function remove() {
    if (await deleteSkill(skill)) navigateTo(SKILLS_PATH, { replace: true });
  }
  return (
    <div className={styles.buttons}>
      <Switch label={t.enabled()} checked={skill.enabled} onChange={(checked) => enableSkill(skill, checked)} />
      {skill.source !== "built-in" && <Button onClick={remove}>{t.delete()}</Button>}
      <Button variant="primary" disabled={!skill.enabled} onClick={() => tryOutSkill(skill)}>
        {t.use()}
      </Button>
    </div>
  );
}

function Detail({ detail }: { readonly detail: SkillDetail }) {
  const { name, displayName, description, source, category, author, version, files } = detail;
  // When the skill is switched here, the list is updated before the skill's own record.
  const enabled = skillCatalogue.useCatalogue(({ skills }) => skills.find((skill) => skill.name === name)?.enabled);
  return (
    <ListScreen
      trail={[{ to: SKILLS_PATH, label: extensions.skills() }]}
      picture={<SkillIcon skill={detail} size={56} />}
      title={displayName}
      description={description || t.noDescription()}
      actions={<Actions skill={{ ...detail, enabled: enabled ?? detail.enabled }} />}
    >
      <div className={styles.fields}>
        <SkillDetailField label={t.source()} value={skillSourceLabel(source)} />
        <SkillDetailField label={t.category()} value={category ?? t.otherCategory()} />
        {author && <SkillDetailField label={t.author()} value={author} />}
        {version && <SkillDetailField label={t.version()} value={version} />}
      </div>
      <SkillFiles skillName={name} tree={files} />
    </ListScreen>
  );
}

/** The page of a skill, with its files. */
export function SkillDetailScreen({ name }: { readonly name: string }) {
  const [detail, setDetail] = useState<SkillDetail>();
  const [error, setError] = useState<unknown>();
  const load = useCallback(() => {
    setError(undefined);
    callBackend("skillDetail", { query: { name } }).then(setDetail, setError);
  }, [name]);
  useEffect(load, [load]);
  useEffect(() => skillCatalogue.follow(), []);
  if (detail) return <Detail detail={detail} />;
  if (!error) return <PageLoadingFallback />;
  const isMissing = error instanceof BackendError && error.status < 500 && error.status >= 400;
  const action = isMissing ? (
    <Button onClick={() => navigateTo(SKILLS_PATH, { replace: true })}>{t.toList()}</Button>
  ) : (
    <Button onClick={load}>{t.retry()}</Button>
  );
  return (
    <EmptyState
      icon="error"
      title={isMissing ? t.missing() : describeError(error).message}
      action={action}
      className={page.empty}
    />
  );
}
