/** Lists what can be inserted into a message as a chip: quick actions and skills. */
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

/** A range of positions in the document. */
interface Range {
  readonly start: number;
  readonly end: number;
}

export interface Insertable {
  readonly id: string;
  readonly group: string;
  readonly face: ReactNode;
  /** The query was found only in the description, and not in the name. */
  readonly isByDescription?: boolean;
  readonly insert: (view: EditorView, place: Range) => void;
}

/** The chips that match a query. An empty query matches all, and an undefined one none. */
export function useInsertables(query: string | undefined): Insertable[] {
  const skills = skillCatalogue.useCatalogue((catalogue) => catalogue.skills);
  const offeredActions = useOfferedActions();
  if (query === undefined) return [];
  const isFound = (...names: string[]) => isFoundIn(names, query);
  const actions = offeredActions.filter((action) => isFound(action, ACTIONS[action].description));
  // Agents can't use skills that are switched off.
  const offered = skills.filter(
    ({ enabled, name, displayName, description }) => enabled && isFound(displayName, name, description),
  );
  return [
    ...actions.map((action): Insertable => {
      const { icon, description } = ACTIONS[action];
      return {
        id: `action ${action}`,
        group: t.quickActions(),
        isByDescription: !isFound(action),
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
        isByDescription: !isFound(displayName, name),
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
