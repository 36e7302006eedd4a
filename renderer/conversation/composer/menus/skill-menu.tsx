import type { EditorView } from "prosemirror-view";
import type { RefObject } from "react";
import { IconButton, keepFocus, Popover } from "../../../ui-kit/index.ts";
import { menus } from "../../screen-kit/index.ts";
import { endPolishing } from "../polish/draft.ts";
import { t } from "../texts.ts";
import { useOpenedLater } from "../use-opened-later.ts";

/** The chip goes where the caret is, which the editor remembers while the menu has the focus. */
export function SkillMenu({ viewRef }: { readonly viewRef: RefObject<EditorView | null> }) {
  const later = useOpenedLater();
  const trigger = <IconButton icon="skill" label={t.skillMenu()} onMouseDown={keepFocus} />;
  return (
    <Popover label={t.skillMenu()} trigger={trigger} side="top" shrinks className={menus.picker}>
      {(close) =>
        later && (
          <later.SkillList
            onChoose={({ insert }) => {
              close();
              const view = viewRef.current;
              if (!view) return;
              endPolishing(view);
              const { from: start, to: end } = view.state.selection;
              insert(view, { start, end });
              view.focus();
            }}
          />
        )
      }
    </Popover>
  );
}
