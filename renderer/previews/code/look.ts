/** The theme of the viewer, made of the kit's design tokens. */
import { HighlightStyle, syntaxHighlighting } from "@codemirror/language";
import { EditorView } from "@codemirror/view";
import { tags } from "@lezer/highlight";

const theme = EditorView.theme({
  "&": { height: "100%", background: "var(--ui-surface)" },
  "&.cm-focused": { outline: "none" },
  "&:has(.cm-content:focus-visible) .cm-gutters": { boxShadow: "inset 2px 0 var(--ui-focus)" },
  ".cm-scroller": { font: "var(--ui-type-code)" },
  ".cm-content": { padding: "12px 0" },
  ".cm-line": { padding: "0 16px 0 8px" },
  ".cm-gutters": { border: "0", background: "var(--ui-surface)", color: "var(--ui-text-muted)" },
  ".cm-lineNumbers .cm-gutterElement": { minWidth: "40px", padding: "0 8px" },
});

const colors = HighlightStyle.define([
  { tag: [tags.keyword, tags.tagName], color: "var(--ui-purple)" },
  { tag: [tags.string, tags.regexp, tags.attributeValue], color: "var(--ui-success)" },
  { tag: [tags.number, tags.bool, tags.null, tags.atom, tags.typeName, tags.className], color: "var(--ui-warning)" },
  { tag: [tags.propertyName, tags.function(tags.variableName), tags.link], color: "var(--ui-accent)" },
  { tag: [tags.comment, tags.meta], color: "var(--ui-text-muted)" },
  { tag: [tags.heading, tags.strong], fontWeight: "600" },
]);

export const LOOK = [theme, syntaxHighlighting(colors)];
