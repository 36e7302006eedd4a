import type { EditorView } from "prosemirror-view";
import type { ReactNode, RefObject } from "react";
import { ContextMenu, type MenuEntry, toast } from "../../../ui-kit/index.ts";
import { readClipboardText, writeClipboardText } from "../../desktop/index.ts";
import { t } from "../texts.ts";
import { composerTextOf } from "./document.ts";
import { replaceSelection, selectAll } from "./edits.ts";

function itemsFor(view: EditorView): MenuEntry<unknown>[] {
  const hasSelection = () => !view.state.selection.empty;
  function replaceWith(text: string) {
    view.dispatch(replaceSelection(view.state, text));
    view.focus();
  }
  async function copy() {
    const { from, to } = view.state.selection;
    const isCopied = await writeClipboardText(composerTextOf(view.state.doc.content.cut(from, to)));
    if (!isCopied) toast(t.clipboardFailed(), { tone: "error" });
    return isCopied;
  }
  const cut = async () => (await copy()) && replaceWith("");
  const paste = () => readClipboardText().then((text) => text && replaceWith(text));
  function selectEverything() {
    selectAll(view.state, view.dispatch);
    view.focus();
  }
  return [
    { id: "composer.cut", label: t.cut, icon: "cut", enabled: hasSelection, run: cut },
    { id: "composer.copy", label: t.copy, icon: "copy", enabled: hasSelection, run: copy },
    { id: "composer.paste", label: t.paste, icon: "paste", run: paste },
    {
      id: "composer.selectAll",
      label: t.selectAll,
      icon: "selectAll",
      enabled: () => view.state.doc.childCount > 0,
      run: selectEverything,
    },
  ];
}

export function ComposerContextMenu({
  viewRef,
  children,
}: {
  viewRef: RefObject<EditorView | null>;
  children: ReactNode;
}) {
  return <ContextMenu items={() => (viewRef.current ? itemsFor(viewRef.current) : [])}>{children}</ContextMenu>;
}
