/** The list that opens over the editor at "@" and at "/". Focus stays in the editor all along. */
import type { EditorState } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { type ReactNode, type RefObject, useId, useState } from "react";
import { Icon } from "../../../ui-kit/index.ts";
import { useAgents } from "../../agents/index.ts";
import { contentOf, positionalText } from "../editor/document.ts";
import { replaceRange } from "../editor/edits.ts";
import { t } from "../texts.ts";
import { buildPickerOptions, mentionOf } from "./agent-options.ts";
import { AgentSummary } from "./agent-row.tsx";
import styles from "./menus.module.css";
import { detectMention, detectPathCompletion } from "./triggers.ts";
import { keepInView, useHighlight } from "./use-highlight.ts";
import { useProjectFiles } from "./use-project-files.ts";

const MAX_FILES = 8;

interface Suggestion {
  readonly insert: string;
  readonly face: ReactNode;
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

  let suggestions: Suggestion[] = [];
  if (trigger?.kind === "mention") {
    suggestions = buildPickerOptions(agents, "")
      .filter(({ displayName, mentionPatterns }) =>
        [displayName, ...mentionPatterns].some((name) => name.toLowerCase().includes(query)),
      )
      .map((agent) => ({ insert: mentionOf(agent), face: <AgentSummary agent={agent} /> }));
  } else if (trigger && projectPath) {
    suggestions = files
      .filter(({ name }) => name.toLowerCase().includes(query))
      .slice(0, MAX_FILES)
      .map(({ path, isDirectory }) => {
        const insert = path.slice(projectPath.length + 1).replaceAll("\\", "/");
        const face = (
          <>
            <Icon name={isDirectory ? "folder" : "file"} />
            <span className={styles.name}>{insert}</span>
          </>
        );
        return { insert, face };
      });
  }
  const { index, highlight, move } = useHighlight(suggestions.length, `${trigger?.start} ${query}`);

  function choose(suggestion: Suggestion | undefined) {
    const view = viewRef.current;
    if (!view || !trigger || !suggestion) return;
    view.dispatch(replaceRange(view.state, trigger.start, trigger.end, contentOf(`${suggestion.insert} `)));
  }

  /** Whether the list took the key. */
  function onKeyDown({ key, shiftKey }: KeyboardEvent): boolean {
    if (suggestions.length === 0 || shiftKey) return false;
    if (key === "Escape") setDismissedAt(trigger?.start);
    else if (key === "Enter" || key === "Tab") choose(suggestions[index]);
    else return move(key);
    return true;
  }

  if (suggestions.length === 0) return { onKeyDown };
  const list = (
    <div className={styles.suggestions}>
      <div
        id={id}
        role="listbox"
        className={styles.options}
        aria-label={trigger?.kind === "path" ? t.files() : t.agents()}
      >
        {suggestions.map((suggestion, at) => (
          <div
            key={suggestion.insert}
            id={`${id}-${at}`}
            role="option"
            tabIndex={-1}
            aria-selected={at === index}
            ref={at === index ? keepInView : undefined}
            data-highlighted={at === index || undefined}
            className={styles.row}
            onMouseMove={() => highlight(at)}
            onMouseDown={(event) => {
              event.preventDefault();
              choose(suggestion);
            }}
          >
            {suggestion.face}
          </div>
        ))}
      </div>
      <div className={styles.foot}>{t.menuKeys()}</div>
    </div>
  );
  return { onKeyDown, list, attributes: { "aria-controls": id, "aria-activedescendant": `${id}-${index}` } };
}
