import { Fragment, useState } from "react";
import { keepFocus } from "../../../ui-kit/index.ts";
import { navigateTo, SKILLS_PATH } from "../../base/index.ts";
import { trackAnalyticsEvent } from "../../diagnostics/index.ts";
import { skillCatalogue } from "../../extensions/index.ts";
import { keepInView, menus, useHighlight } from "../../screen-kit/index.ts";
import { t } from "../texts.ts";
import { type Insertable, useInsertables } from "./insertables.tsx";
import { SearchedMenu } from "./searched-menu.tsx";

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
  const isLoading = skillCatalogue.useCatalogue(({ status }) => status === "loading");
  const { index, highlight, keysFor } = useHighlight(options, query);
  return (
    <SearchedMenu
      searchLabel={t.searchSkills()}
      query={query}
      onQueryChange={setQuery}
      onKeyDown={keysFor(onChoose)}
      emptyText={isLoading ? t.loading() : t.noSkills()}
      manageLabel={t.manageSkills()}
      onManage={manageSkills}
    >
      {options.map((option, at) => (
        <Fragment key={option.id}>
          {option.group !== options[at - 1]?.group && <div className={menus.heading}>{option.group}</div>}
          <button
            type="button"
            ref={at === index ? keepInView : undefined}
            className={menus.row}
            data-highlighted={at === index || undefined}
            onMouseMove={() => highlight(at)}
            onMouseDown={keepFocus}
            onClick={() => onChoose(option)}
          >
            {option.face}
          </button>
        </Fragment>
      ))}
    </SearchedMenu>
  );
}
