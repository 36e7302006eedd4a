import { useEffect, useState } from "react";
import { BatchCheckbox, Button, Dialog, EmptyState, showDialog, toast } from "../../../../ui-kit/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { NotLoaded } from "../../../screen-kit/index.ts";
import { skillCatalogue, skillLabel } from "../skill-store.ts";
import styles from "./evolution.module.css";
import { postSkillBatch, suggestionCatalogue, type Verdict } from "./suggestions.ts";
import { t } from "./texts.ts";

export function openSkillSuggestions(): void {
  void showDialog((close) => <SuggestionsDialog onClose={close} />);
}

function SuggestionsDialog({ onClose }: { readonly onClose: () => void }) {
  const { suggestions, status } = suggestionCatalogue.useCatalogue();
  const [left, setLeft] = useState<ReadonlySet<string>>(new Set());
  const [isBusy, setBusy] = useState(false);
  useEffect(() => void suggestionCatalogue.load(), []);
  useEffect(skillCatalogue.follow, []);
  const chosen = suggestions.filter(({ skillName }) => !left.has(skillName));

  function toggle(skillName: string) {
    const next = new Set(left);
    if (!next.delete(skillName)) next.add(skillName);
    setLeft(next);
  }

  async function decide(verdict: Verdict) {
    setBusy(true);
    const { count, hasError, firstError } = await postSkillBatch(verdict, chosen);
    if (count > 0)
      toast(verdict === "accept" ? t.accepted({ n: count }) : t.rejected({ n: count }), { tone: "success" });
    if (hasError) reportErrorToast(firstError, { fallbackTitle: t.failed() });
    // Accepting a suggestion changes its skill, so both lists are loaded.
    await Promise.all([suggestionCatalogue.load(), skillCatalogue.load()]);
    setBusy(false);
  }

  const footer = (
    <>
      <Button disabled={isBusy || chosen.length === 0} onClick={() => decide("reject")}>
        {t.reject()}
      </Button>
      <Button variant="primary" disabled={isBusy || chosen.length === 0} onClick={() => decide("accept")}>
        {t.accept()}
      </Button>
    </>
  );
  return (
    <Dialog title={t.suggestions()} description={t.suggestionsText()} width={520} onClose={onClose} footer={footer}>
      {status !== "ready" ? (
        <NotLoaded status={status} failure={t.loadFailed()} load={suggestionCatalogue.refresh} />
      ) : suggestions.length === 0 ? (
        <EmptyState icon="skill" title={t.none()} />
      ) : (
        <ul className={styles.skills}>
          {suggestions.map(({ skillName, changes }) => (
            <li key={skillName}>
              <BatchCheckbox
                checked={!left.has(skillName)}
                onChange={() => toggle(skillName)}
                label={t.choose({ name: skillLabel(skillName) })}
              />
              <div>
                <strong>{skillLabel(skillName)}</strong>
                <Changes of={changes} />
              </div>
            </li>
          ))}
        </ul>
      )}
    </Dialog>
  );
}

export function Changes({ of }: { readonly of: readonly string[] }) {
  return (
    <ul className={styles.changes}>
      {of.map((change) => (
        <li key={change}>{change}</li>
      ))}
    </ul>
  );
}
