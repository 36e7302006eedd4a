/** Only the lines in sight are in the page, so the viewer finds text by itself. */
import { closeSearchPanel, findNext, findPrevious, openSearchPanel, search } from "@codemirror/search";
import { EditorState, type Extension } from "@codemirror/state";
import { EditorView, keymap } from "@codemirror/view";
import { t } from "../texts.ts";

const scope = "editor search-panel";

const KEYS = keymap.of([
  { key: "Mod-f", run: openSearchPanel, scope },
  { key: "F3", run: findNext, shift: findPrevious, scope, preventDefault: true },
  { key: "Escape", run: closeSearchPanel, scope },
]);

const theme = EditorView.theme({
  ".cm-panels.cm-panels-top": { borderColor: "var(--ui-line)", background: "var(--ui-ground)", color: "inherit" },
  ".cm-panel.cm-search": {
    display: "flex",
    alignItems: "center",
    gap: "8px",
    padding: "4px 40px 4px 16px",
    font: "var(--ui-type-caption)",
    "& input, & button, & label": { margin: "0", font: "inherit" },
    "& .cm-textfield, & .cm-button": {
      padding: "2px 8px",
      border: "1px solid var(--ui-line-control)",
      borderRadius: "var(--ui-radius-control)",
      background: "var(--ui-surface)",
    },
    "& .cm-textfield": { outlineOffset: "-1px" },
    "& label": { display: "flex", alignItems: "center", gap: "2px" },
    "& [type=checkbox]": { accentColor: "var(--ui-accent)" },
    "& [name=close]": { top: "4px", right: "12px", font: "var(--ui-type-body)" },
    "& [name=select], & label:has([name=re]), & label:has([name=word])": { display: "none" },
  },
  ".cm-content .cm-searchMatch": { background: "var(--ui-accent-soft)" },
  ".cm-content .cm-searchMatch-selected": { outline: "1px solid var(--ui-accent)" },
});

export function finding(): Extension {
  const phrases = {
    Find: t.find(),
    next: t.next(),
    previous: t.previous(),
    "match case": t.matchCase(),
    close: t.close(),
  };
  return [search({ top: true }), EditorState.phrases.of(phrases), KEYS, theme];
}
