/** What can be put into a message as a chip: the kinds of work, and skills. */
import type { EditorView } from "prosemirror-view";
import type { ReactNode } from "react";
import { skillToken } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { Icon } from "../../../ui-kit/index.ts";
import { SkillIcon, skillCatalogue } from "../../extensions/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { contentOf } from "../editor/document.ts";
import { replaceRange } from "../editor/edits.ts";
import { ACTIONS } from "../quick-actions/actions.ts";
import { useOfferedActions } from "../quick-actions/offered-actions.ts";
import { chooseQuickAction } from "../quick-actions/token.ts";
import { t } from "../texts.ts";

/** In positions of the document. */
interface Stretch {
  readonly start: number;
  readonly end: number;
}

export interface Insertable {
  readonly id: string;
  readonly group: string;
  readonly face: ReactNode;
  readonly insert: (view: EditorView, place: Stretch) => void;
}

/** None without a query, though an empty one finds all. What is typed into the message itself looks at names only. */
export function useInsertables(query: string | undefined, byNameOnly = false): Insertable[] {
  const skills = skillCatalogue.useCatalogue((catalogue) => catalogue.skills);
  const offeredActions = useOfferedActions();
  if (query === undefined) return [];
  const isWanted = (names: readonly string[], description: string) =>
    isFoundIn(byNameOnly ? names : [...names, description], query);
  const actions = offeredActions.filter((action) => isWanted([action], ACTIONS[action].description));
  // Agents know of no others.
  const offered = skills.filter(
    (skill) => skill.enabled && isWanted([skill.name, skill.displayName], skill.description),
  );
  return [
    ...actions.map((action): Insertable => {
      const { icon, description } = ACTIONS[action];
      return {
        id: `action ${action}`,
        group: t.quickActions(),
        face: (
          <>
            <Icon name={icon} size={18} />
            <span className={menus.agent}>{action}</span>
            <span className={menus.remark}>{description}</span>
          </>
        ),
        insert: (view, place) => view.dispatch(chooseQuickAction(view.state, action, place)),
      };
    }),
    ...offered.map((skill): Insertable => {
      const { name, displayName, description } = skill;
      return {
        id: `skill ${name}`,
        group: t.skills(),
        face: (
          <>
            <SkillIcon skill={skill} size={18} />
            <span className={menus.agent}>{displayName}</span>
            <span className={menus.remark} title={description}>
              {description}
            </span>
          </>
        ),
        insert: (view, { start, end }) =>
          view.dispatch(replaceRange(view.state, start, end, contentOf(`${skillToken(name)} `))),
      };
    }),
  ];
}
