/** The suggestions that open above the editor when "@" or "/" is typed. The focus stays in the editor. */
import type { EditorState } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { Fragment, type RefObject, useEffect, useId, useState } from "react";
import type { RouteAnswer } from "../../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../../shared/index.ts";
import { Icon } from "../../../ui-kit/index.ts";
import { useAgents } from "../../agents/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { keepInView, menus, useHighlight } from "../../screen-kit/index.ts";
import { contentOf, positionalText } from "../editor/document.ts";
import { replaceRange } from "../editor/edits.ts";
import { t } from "../texts.ts";
import { buildPickerOptions, mentionOf } from "./agent-options.ts";
import { AgentSummary } from "./agent-row.tsx";
import { type Insertable, useInsertables } from "./insertables.tsx";
import { detectMention, detectPathCompletion } from "./triggers.ts";

const MAX_FILES = 8;

/** Limits the list's height to the room above the editor. */
function fitAbove(list: HTMLElement | null): void {
  const top = list?.parentElement?.getBoundingClientRect().top;
  list?.style.setProperty("--available-height", `${top}px`);
}

function withText(text: string, group: string, face: Insertable["face"]): Insertable {
  return {
    id: text,
    group,
    face,
    insert: (view, { start, end }) => view.dispatch(replaceRange(view.state, start, end, contentOf(`${text} `))),
  };
}

export function useSuggestions(viewRef: RefObject<EditorView | null>, state: EditorState, projectPath?: string) {
  const id = useId();
  const text = positionalText(state.doc);
  const { empty, head } = state.selection;
  const found = empty ? (detectMention(text, head) ?? detectPathCompletion(text, head)) : undefined;
  const [dismissedAt, setDismissedAt] = useState<number>();
  if (dismissedAt !== undefined && dismissedAt !== found?.start) setDismissedAt(undefined);
  const trigger = found?.start === dismissedAt ? undefined : found;
  const agents = useAgents();
  const files = useProjectFiles(trigger?.kind === "path" ? projectPath : undefined);
  const query = trigger?.query.toLowerCase() ?? "";
  const insertables = useInsertables(trigger?.kind === "path" ? query : undefined);

  let suggestions: Insertable[] = [];
  if (trigger?.kind === "mention") {
    suggestions = buildPickerOptions(agents, "")
      .filter(({ displayName, mentionPatterns }) =>
        [displayName, ...mentionPatterns].some((name) => name.toLowerCase().includes(query)),
      )
      .map((agent) => withText(mentionOf(agent), "", <AgentSummary agent={agent} />));
  } else if (trigger) {
    const found = files
      .filter(({ name }) => name.toLowerCase().includes(query))
      .slice(0, MAX_FILES)
      .map(({ path, isDirectory }) => {
        const insert = path.slice((projectPath?.length ?? 0) + 1).replaceAll("\\", "/");
        const face = (
          <>
            <Icon name={isDirectory ? "folder" : "file"} />
            <span className={menus.name}>{insert}</span>
          </>
        );
        return withText(insert, t.files(), face);
      });
    // A slash within a word is punctuation, or belongs to the path of a file.
    suggestions = /\S/.test(text.charAt(trigger.start - 1))
      ? found
      : [
          ...insertables.filter(({ isByDescription }) => !isByDescription),
          ...found,
          ...insertables.filter(({ isByDescription }) => isByDescription),
        ];
  }
  const { index, highlight, move } = useHighlight(suggestions, `${trigger?.start} ${query}`);

  function choose(suggestion: Insertable | undefined) {
    const view = viewRef.current;
    if (view && trigger) suggestion?.insert(view, trigger);
  }

  /** Returns whether the list has handled the key. */
  function onKeyDown({ key, shiftKey }: KeyboardEvent): boolean {
    if (suggestions.length === 0 || shiftKey) return false;
    if (key === "Escape") setDismissedAt(trigger?.start);
    else if (key === "Enter" || key === "Tab") choose(suggestions[index]);
    else return move(key);
    return true;
  }

  if (suggestions.length === 0) return { onKeyDown };
  const list = (
    <div ref={fitAbove} className={menus.suggestions}>
      <div
        id={id}
        role="listbox"
        className={menus.options}
        aria-label={trigger?.kind === "path" ? t.insert() : t.agents()}
      >
        {suggestions.map((suggestion, at) => (
          <Fragment key={suggestion.id}>
            {suggestion.group !== (suggestions[at - 1]?.group ?? "") && (
              <div role="presentation" className={menus.heading}>
                {suggestion.group}
              </div>
            )}
            <div
              id={`${id}-${at}`}
              role="option"
              tabIndex={-1}
              aria-selected={at === index}
              ref={at === index ? keepInView : undefined}
              data-highlighted={at === index || undefined}
              className={menus.row}
              onMouseMove={() => highlight(at)}
              onMouseDown={(event) => {
                event.preventDefault();
                choose(suggestion);
              }}
            >
              {suggestion.face}
            </div>
          </Fragment>
        ))}
      </div>
      <div className={menus.foot}>{t.menuKeys()}</div>
    </div>
  );
  return { onKeyDown, list, attributes: { "aria-controls": id, "aria-activedescendant": `${id}-${index}` } };
}

type Entries = RouteAnswer<"listFiles">["entries"];

/** Loads the project's files each time that a path is given. If that fails, there are no suggestions. */
function useProjectFiles(path: string | undefined): Entries {
  const [entries, setEntries] = useState<Entries>([]);
  useEffect(() => {
    if (!path) return;
    const life = new AbortController();
    runUnobserved(async () => {
      setEntries((await callBackend("listFiles", { query: { path, maxDepth: 4 } }, { signal: life.signal })).entries);
    });
    return () => life.abort();
  }, [path]);
  return entries;
}
