import { standardKeymap } from "@codemirror/commands";
import { EditorState, StateEffect } from "@codemirror/state";
import { EditorView, keymap, lineNumbers } from "@codemirror/view";
import { useEffect, useRef, useState } from "react";
import { runUnobserved } from "../../../shared/index.ts";
import styles from "../previews.module.css";
import { finding } from "./finding.ts";
import { codeLanguageForFile } from "./languages.ts";
import { LOOK } from "./look.ts";

interface CodeViewProps {
  /** Of a file, whose ending tells the language. */
  readonly name: string;
  readonly text: string;
  readonly label?: string;
}

/** Draws only the lines in sight. It can be walked and selected by keyboard, but not changed. */
export function CodeView({ name, text, label = name }: CodeViewProps) {
  const parent = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<EditorView>();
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
        finding(),
      ],
    });
    setView(made);
    runUnobserved(async () => {
      const language = await codeLanguageForFile(name);
      if (language) made.dispatch({ effects: StateEffect.appendConfig.of(language) });
    });
    return () => made.destroy();
  }, [name, label]);
  useEffect(() => {
    view?.dispatch({ changes: { from: 0, to: view.state.doc.length, insert: text }, effects: view.scrollSnapshot() });
  }, [view, text]);
  return <div ref={parent} className={styles.code} />;
}
