import { Fragment, type KeyboardEvent, useState } from "react";
import { Icon, isComposing, keepFocus, TextInput } from "../../../ui-kit/index.ts";
import { trackAnalyticsEvent } from "../../diagnostics/index.ts";
import { navigateTo, SKILLS_PATH } from "../../navigation.ts";
import { useSkillOptions } from "../skills/skill-options.ts";
import { t } from "../texts.ts";
import { type Insertable, useInsertables } from "./insertables.tsx";
import styles from "./menus.module.css";
import { keepInView, useHighlight } from "./use-highlight.ts";

function manageSkills(): void {
  trackAnalyticsEvent({ event_name: "skillsOpened", element_type: "navigation", page_id: "home" });
  navigateTo(SKILLS_PATH);
}

interface SkillListProps {
  readonly onChoose: (chosen: Insertable) => void;
}

export function SkillList({ onChoose }: SkillListProps) {
  const [query, setQuery] = useState("");
  const options = useInsertables(query);
  const isLoading = useSkillOptions(({ skillOptionsLoading }) => skillOptionsLoading);
  const { index, highlight, move } = useHighlight(options.length, query);
  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent)) return;
    const picked = event.key === "Enter" && options[index];
    if (picked) onChoose(picked);
    if (picked || move(event.key)) event.preventDefault();
  }
  return (
    <>
      <TextInput
        icon="search"
        label={t.searchSkills()}
        placeholder={t.searchSkills()}
        value={query}
        onValueChange={setQuery}
        onKeyDown={onKeyDown}
      />
      <div className={styles.options}>
        {options.map((option, at) => (
          <Fragment key={option.id}>
            {option.group !== options[at - 1]?.group && <div className={styles.heading}>{option.group}</div>}
            <button
              type="button"
              ref={at === index ? keepInView : undefined}
              className={styles.row}
              data-highlighted={at === index || undefined}
              onMouseMove={() => highlight(at)}
              onMouseDown={keepFocus}
              onClick={() => onChoose(option)}
            >
              {option.face}
            </button>
          </Fragment>
        ))}
        {options.length === 0 && (
          <div className={`${styles.row} ${styles.remark}`}>{isLoading ? t.loading() : t.noSkills()}</div>
        )}
      </div>
      <hr className={styles.separator} />
      <button type="button" className={styles.row} onClick={manageSkills}>
        <Icon name="settings" size={18} />
        {t.manageSkills()}
      </button>
    </>
  );
}
