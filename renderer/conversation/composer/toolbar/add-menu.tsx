/**
 * The menu of everything that can be added to a message. Entries with a list of their own open it in the menu's place.
 */
import type { EditorView } from "prosemirror-view";
import { type RefObject, useRef, useState } from "react";
import { Icon, IconButton, type IconName, keepFocus, Popover } from "../../../ui-kit/index.ts";
import { FilePicker } from "../../attachments/index.ts";
import { useConnectors } from "../../extensions/index.ts";
import { menus, useHighlight } from "../../screen-kit/index.ts";
import { endPolishing } from "../polish/draft.ts";
import { t } from "../texts.ts";
import { useOpenedLater } from "../use-opened-later.ts";
import { loadWorkspaces } from "../workspace/workspace-list.ts";

type Part = "files" | "folder" | "skills" | "connectors";

const PARTS: Readonly<Record<Part, { readonly icon: IconName; readonly label: () => string }>> = {
  files: { icon: "attach", label: t.addFiles },
  folder: { icon: "folder", label: t.workFolder },
  skills: { icon: "skill", label: t.skillMenu },
  connectors: { icon: "plug", label: t.connectors },
};

interface AddMenuProps {
  readonly draftId: string;
  readonly viewRef: RefObject<EditorView | null>;
  /** Offers to choose the folder in which agents work, which is possible only before the conversation has begun. */
  readonly choosesFolder: boolean;
}

export function AddMenu({ draftId, viewRef, choosesFolder }: AddMenuProps) {
  const later = useOpenedLater();
  const { connectors } = useConnectors();
  const picker = useRef<HTMLInputElement>(null);
  const [part, setPart] = useState<Part>();
  function choose(next: Part, close: () => void) {
    if (next === "folder") void loadWorkspaces();
    if (next !== "files") return setPart(next);
    close();
    picker.current?.click();
  }
  return (
    <>
      <Popover
        label={part ? PARTS[part].label() : t.add()}
        trigger={<IconButton icon="add" label={t.add()} onMouseDown={keepFocus} />}
        side="top"
        shrinks
        className={part ? menus.picker : menus.short}
        onOpenChange={(open) => open && setPart(undefined)}
      >
        {(close) => {
          if (!part) return <Parts choosesFolder={choosesFolder} onChoose={(next) => choose(next, close)} />;
          if (!later) return null;
          return (
            <div key={part} ref={takeFocus} className={menus.keyed}>
              {part === "folder" && <later.WorkspaceOptions onChosen={close} />}
              {part === "connectors" && <later.ConnectorList connectors={connectors} onLeave={close} />}
              {part === "skills" && (
                <later.SkillList
                  onChoose={({ insert }) => {
                    close();
                    // The chip is inserted at the caret, whose place the editor remembers while the menu is open.
                    const view = viewRef.current;
                    if (!view) return;
                    endPolishing(view);
                    const { from: start, to: end } = view.state.selection;
                    insert(view, { start, end });
                    view.focus();
                  }}
                />
              )}
            </div>
          );
        }}
      </Popover>
      <FilePicker draftId={draftId} inputRef={picker} />
    </>
  );
}

function takeFocus(list: HTMLElement | null): void {
  list?.querySelector<HTMLElement>("input, [data-takes-keys]")?.focus();
}

interface PartsProps {
  readonly choosesFolder: boolean;
  readonly onChoose: (part: Part) => void;
}

function Parts({ choosesFolder, onChoose }: PartsProps) {
  const parts = (["files", "folder", "skills", "connectors"] as const).filter(
    (part) => choosesFolder || part !== "folder",
  );
  const { index, highlight, keysFor } = useHighlight(parts, "");
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons within
    <div tabIndex={-1} data-takes-keys="" className={menus.keyed} onKeyDown={keysFor(onChoose)}>
      {parts.map((part, at) => (
        <button
          key={part}
          type="button"
          className={menus.row}
          data-highlighted={at === index || undefined}
          onMouseMove={() => highlight(at)}
          onMouseDown={keepFocus}
          onFocus={() => highlight(at)}
          onClick={() => onChoose(part)}
        >
          <Icon name={PARTS[part].icon} size={18} />
          <span className={menus.name}>{PARTS[part].label()}</span>
          {part !== "files" && <Icon name="chevronRight" size={14} />}
        </button>
      ))}
    </div>
  );
}
