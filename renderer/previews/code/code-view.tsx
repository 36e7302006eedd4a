import { standardKeymap } from "@codemirror/commands";
import type { LanguageSupport } from "@codemirror/language";
import { SearchCursor } from "@codemirror/search";
import { EditorState, StateEffect, StateField, Text } from "@codemirror/state";
import { Decoration, type DecorationSet, EditorView, keymap, lineNumbers } from "@codemirror/view";
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { runUnobserved } from "../../../shared/index.ts";
import { extensionOf } from "../../rich-content/index.ts";
import { FindBar, MAX_MATCHES, openOnFindKey, useFinding } from "../find-bar.tsx";
import styles from "../previews.module.css";
import { t } from "../texts.ts";
import { LOOK } from "./look.ts";

const script = (options: { typescript?: boolean; jsx?: boolean }) => async () =>
  (await import("@codemirror/lang-javascript")).javascript(options);

const LANGUAGES: Record<string, () => Promise<LanguageSupport>> = {
  ts: script({ typescript: true }),
  tsx: script({ typescript: true, jsx: true }),
  "js mjs cjs": script({}),
  jsx: script({ jsx: true }),
  "json jsonc json5": async () => (await import("@codemirror/lang-json")).json(),
  "css scss less sass": async () => (await import("@codemirror/lang-css")).css(),
  "html htm vue svelte astro": async () => (await import("@codemirror/lang-html")).html(),
  "py pyw": async () => (await import("@codemirror/lang-python")).python(),
  sql: async () => (await import("@codemirror/lang-sql")).sql(),
  "md markdown mdx": async () => (await import("@codemirror/lang-markdown")).markdown(),
  "xml svg": async () => (await import("@codemirror/lang-xml")).xml(),
};

const setMarks = StateEffect.define<DecorationSet>();

const marks = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update: (before, { changes, effects }) => effects.find((effect) => effect.is(setMarks))?.value ?? before.map(changes),
  provide: (field) => EditorView.decorations.from(field),
});

const theme = EditorView.theme({
  ".found": { background: "var(--ui-accent-soft)" },
  ".found[aria-current]": { outline: "1px solid var(--ui-accent)" },
});

const FOUND_PASSAGES = [marks, theme];

const found = Decoration.mark({ class: "found" });
const shown = Decoration.mark({ class: "found", attributes: { "aria-current": "true" } });

interface CodeViewProps {
  /** The name of the file. Its extension determines the language. */
  readonly name: string;
  readonly text: string;
  readonly label?: string;
}

/** A read-only text viewer that renders only the visible lines. It supports the keyboard for moving and selecting. */
export function CodeView({ name, text, label = name }: CodeViewProps) {
  const parent = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<EditorView>();
  const finding = useFinding();
  const content = useMemo(() => Text.of(text.split(/\r\n?|\n/)), [text]);
  const find = useCallback((sought: string) => findPassages(content, sought), [content]);
  const show = useCallback(
    (passage: Passage, all: readonly Passage[]) => view && showPassage(view, passage, all),
    [view],
  );
  useEffect(() => {
    const made = new EditorView({
      parent: parent.current ?? undefined,
      extensions: [
        EditorState.readOnly.of(true),
        EditorView.contentAttributes.of({ "aria-label": label, tabindex: "0" }),
        EditorView.lineWrapping,
        keymap.of(standardKeymap),
        lineNumbers(),
        LOOK,
        FOUND_PASSAGES,
      ],
    });
    setView(made);
    runUnobserved(async () => {
      const language = await codeLanguageForFile(name);
      if (language) made.dispatch({ effects: StateEffect.appendConfig.of(language) });
    });
    return () => made.destroy();
  }, [name, label]);
  // A layout effect, so that it runs before the find bar marks its matches.
  useLayoutEffect(() => {
    const changes = { from: 0, to: view?.state.doc.length ?? 0, insert: content };
    view?.dispatch({ changes, effects: view.scrollSnapshot() });
  }, [view, content]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of what lies within
    <div className={styles.code} onKeyDown={(event) => openOnFindKey(event, finding.open)}>
      {finding.isOpen && <FindBar label={t.find()} finding={finding} find={find} onFound={show} />}
      <div ref={parent} />
    </div>
  );
}

/** Only the visible lines are in the page, so matches are marked in the document of the viewer. */
interface Passage {
  readonly from: number;
  readonly to: number;
}

function findPassages(document: Text, sought: string): Passage[] {
  const passages: Passage[] = [];
  if (sought === "") return passages;
  const cursor = new SearchCursor(document, sought, 0, document.length, (text) => text.toLowerCase());
  for (const { from, to } of cursor) if (passages.push({ from, to }) === MAX_MATCHES) break;
  return passages;
}

/** Marks all matches, and scrolls to one of them. */
function showPassage(view: EditorView, passage: Passage, all: readonly Passage[]): () => void {
  const ranges = all.map((one) => (one === passage ? shown : found).range(one.from, one.to));
  const effects = [setMarks.of(Decoration.set(ranges)), EditorView.scrollIntoView(passage.from, { y: "center" })];
  view.dispatch({ effects });
  return () => view.dispatch({ effects: setMarks.of(Decoration.none) });
}

/** Undefined for plain text. */
async function codeLanguageForFile(name: string): Promise<LanguageSupport | undefined> {
  const extension = extensionOf(name);
  return Object.entries(LANGUAGES).find(([extensions]) => extensions.split(" ").includes(extension))?.[1]();
}
