import { history } from "prosemirror-history";
import { keymap } from "prosemirror-keymap";
import type { Node } from "prosemirror-model";
import { type Command, EditorState, TextSelection } from "prosemirror-state";
import { Decoration, DecorationSet, EditorView } from "prosemirror-view";
import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { MESSAGE_MAX_LENGTH } from "../../../../shared/conversation/index.ts";
import { isComposing, toast } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { ComposerContextMenu } from "./context-menu.tsx";
import { composerTextOf, positionalText, schema } from "./document.ts";
import styles from "./editor.module.css";
import { cutToLength, HISTORY_KEYS, replaceSelection, selectAll } from "./edits.ts";
import { NODE_VIEWS } from "./node-views.ts";

const breakLine: Command = (state, dispatch) => {
  dispatch?.(state.tr.insertText("\n").scrollIntoView());
  return true;
};

const KEYS = {
  ...HISTORY_KEYS,
  "Mod-a": selectAll,
  "Shift-Enter": breakLine,
  "Mod-Enter": breakLine,
  "Alt-Enter": breakLine,
};

export function createEditorState(doc: Node = schema.node("doc")): EditorState {
  return EditorState.create({ doc, selection: TextSelection.atEnd(doc), plugins: [history(), keymap(KEYS)] });
}

interface EditorProps {
  readonly viewRef: RefObject<EditorView | null>;
  /** The state to begin with. From then on the editor holds its state, and reports each change. */
  readonly initialState: EditorState;
  readonly onChange: (state: EditorState) => void;
  /**
   * Is called before the editor handles a key, but never while an input method is composing. Returning true consumes
   * the key.
   */
  readonly onKeyDown: (event: KeyboardEvent) => boolean;
  readonly isReadOnly?: boolean;
  readonly mentionPattern: RegExp;
  /** A suggestion that is shown faintly after the text. */
  readonly ghost: string;
  readonly attributes: Readonly<Record<string, string>>;
}

export function Editor(props: EditorProps) {
  const { viewRef, ghost, attributes, mentionPattern, isReadOnly = false } = props;
  const latest = useRef(props);
  latest.current = props;
  const host = useRef<HTMLDivElement>(null);
  const [isInComposition, setInComposition] = useState(false);

  useLayoutEffect(() => {
    const view = new EditorView(host.current, {
      state: latest.current.initialState,
      nodeViews: NODE_VIEWS,
      dispatchTransaction(tr) {
        let state = view.state.apply(tr);
        const cut = tr.docChanged && !view.composing && cutToLength(state, MESSAGE_MAX_LENGTH);
        if (cut) {
          state = state.apply(cut);
          toast(t.tooLong({ n: MESSAGE_MAX_LENGTH }), { tone: "warning" });
        }
        view.updateState(state);
        latest.current.onChange(state);
      },
      handleKeyDown: (_, event) => !isComposing(event) && latest.current.onKeyDown(event),
      handlePaste(_, { clipboardData }) {
        const text = clipboardData?.getData("text/plain");
        if (text) view.dispatch(replaceSelection(view.state, text));
        return true;
      },
      handleDOMEvents: {
        // When several lines are inserted at once, as by dictation, the browser would wrap them in blocks, and the
        // editor would join these into one line.
        beforeinput(_, event) {
          if (event.inputType !== "insertText" || !event.data?.includes("\n")) return false;
          event.preventDefault();
          view.dispatch(replaceSelection(view.state, event.data));
          return true;
        },
      },
      clipboardTextSerializer: ({ content }) => composerTextOf(content),
    });
    viewRef.current = view;
    view.focus();
    return () => {
      viewRef.current = null;
      view.destroy();
    };
  }, [viewRef]);

  useLayoutEffect(() => {
    viewRef.current?.setProps({
      editable: () => !isReadOnly,
      attributes: {
        ...attributes,
        role: "textbox",
        "aria-multiline": "true",
        class: styles.text ?? "",
        "data-ghost": isInComposition ? "" : ghost,
        ...(isReadOnly && { "aria-busy": "true" }),
      },
      decorations: ({ doc }) =>
        DecorationSet.create(
          doc,
          [...positionalText(doc).matchAll(mentionPattern)].map(({ index, 0: mention }) =>
            Decoration.inline(index, index + mention.length, { class: styles.mention, "data-token-type": "mention" }),
          ),
        ),
    });
  }, [viewRef, attributes, ghost, isInComposition, isReadOnly, mentionPattern]);

  return (
    <ComposerContextMenu viewRef={viewRef}>
      <div
        ref={host}
        onCompositionStart={() => setInComposition(true)}
        onCompositionEnd={() => setInComposition(false)}
      />
    </ComposerContextMenu>
  );
}
