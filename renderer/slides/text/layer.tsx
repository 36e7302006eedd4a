/** The stage's layer with the in-place text editor. */
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useStore } from "zustand";
import type { EditableText } from "../../../pptx-runtime/contract/index.ts";
import { isTextField } from "../../ui-kit/index.ts";
import {
  afterEarlierEdits,
  directionOf,
  editor,
  frameStyle,
  isCommandAwaited,
  isTyping,
  knownId,
  type Point,
  registerTransientEdit,
  reportFailure,
  shownSlide,
  showReason,
  trackEdit,
  useEditor,
} from "../editor/index.ts";
import { endTextEditing, isRange, type TextTarget } from "./begin.ts";
import { addressOf, readText } from "./document-text.ts";
import {
  EarlyTyping,
  endComposition,
  endOfComposition,
  forgetHeldTyping,
  holdTyping,
  isComposingEarly,
  isHoldingTyping,
} from "./early-typing.tsx";
import type { EditorFrame, openEditor } from "./editing/open-editor.ts";
import { contentStyle, textFrameOf } from "./frame-look.ts";
import styles from "./text.module.css";
import { t } from "./texts.ts";
import { typing } from "./typing.ts";

const loadEditor = () => import("./editing/open-editor.ts");

export function TextEditorLayer() {
  const target = useEditor((state): TextTarget | null => state.editing ?? state.editingCell);
  const page = useEditor(
    (state) => `${state.documentKey}/${state.master?.index}/${state.slides[state.current]?.slideId}`,
  );
  // The editor's code is loaded before the first click. Errors are only reported when the editor is needed.
  useEffect(() => void loadEditor().catch(() => {}), []);
  const cell = target && "row" in target ? `${target.row}/${target.col}` : "";
  return (
    <>
      <EarlyTyping target={target} />
      {target && <InPlaceEditor key={`${page}/${target.sourceId}/${cell}`} target={target} />}
    </>
  );
}

function InPlaceEditor({ target }: { readonly target: TextTarget }) {
  const slide = useEditor(shownSlide);
  const caret = useStore(typing, (state) => state.caret);
  const [origin, content] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)];
  const [text, setText] = useState<EditableText>();
  const opened = useRef<ReturnType<typeof openEditor>>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key makes another editor for another target
  useLayoutEffect(() => {
    let isWanted = true;
    const shown = () => shownSlide(editor.getState());
    const layout = () => textFrameOf(shown(), target)?.layout;
    const onScreen = ({ x, y }: Point) => {
      const { left = 0, top = 0, width = 1 } = origin.current?.getBoundingClientRect() ?? {};
      const zoom = width / (shown()?.widthPx ?? width);
      return { x: left + x * zoom, y: top + y * zoom };
    };
    /** Opens the editor. It is set once the text was read. */
    let show: (() => void) | undefined;
    async function open(): Promise<void> {
      const [{ openEditor }, sourceId] = await afterEarlierEdits(() =>
        Promise.all([loadEditor(), knownId(target.sourceId)]),
      );
      if (!isWanted || !sourceId) return;
      const address = () => addressOf(editor.getState(), sourceId, "row" in target ? target : undefined);
      while (isWanted && !opened.current) {
        const read = await readText(shown(), address());
        if (!isWanted || opened.current) return;
        if (!read && textFrameOf(shown(), target)) showReason(t.isEquation());
        if (!read || !content.current) return endTextEditing();
        show = () => showText(read, (frame) => openEditor(frame, address(), read));
        if (!isComposingEarly()) return show();
        await endOfComposition();
      }
    }
    function showText(read: EditableText, join: (frame: EditorFrame) => ReturnType<typeof openEditor>): void {
      if (opened.current || !content.current) return;
      flushSync(() => setText(read));
      const setting: EditorFrame["setting"] = () => ({
        scale: shown()?.scale ?? 1,
        fontScale: layout()?.fontScale ?? 1,
        lnSpcReduction: layout()?.lnSpcReduction ?? 0,
        direction: directionOf(layout()),
      });
      const fitsItsText = () => "row" in target || (layout()?.autofit ?? "none") !== "none";
      opened.current = join({ element: content.current, setting, fitsItsText, onScreen });
      // If the person has moved to another field meanwhile, that field keeps the focus.
      const isElsewhere = isTextField(document.activeElement) && !isHoldingTyping();
      opened.current.placeCaret(typing.getState().caret ?? "end", !isElsewhere && !isCommandAwaited());
      typing.setState({ caret: null });
      opened.current.takeEarlyTyping();
    }
    if (!isRange(typing.getState().caret)) holdTyping();
    const opening = open().catch((failure) => {
      reportFailure(failure);
      if (isWanted) endTextEditing();
    });
    // A save includes what has been typed, even if the editor isn't open yet.
    const unregister = registerTransientEdit((next) => {
      // Only leaving the text interrupts a composition, since that leaves incomplete letters. Otherwise, the next save
      // includes the whole word.
      if (isComposingEarly() && next !== "leave") return undefined;
      endComposition();
      // The editor opens now, since its element may be removed a moment later.
      show?.();
      return opened.current ? opened.current.commit(next) : opening.then(() => opened.current?.commit(next));
    });
    void trackEdit(opening).then(unregister);
    return () => {
      isWanted = false;
      unregister();
      if (opened.current) opened.current.close();
      else if (!isTyping(editor.getState()) && !isCommandAwaited()) forgetHeldTyping();
      opened.current = undefined;
    };
  }, []);

  useEffect(() => {
    const { editing, editingCell } = editor.getState();
    if (!caret || !opened.current || (editing ?? editingCell) !== target) return;
    opened.current.placeCaret(caret, true);
    typing.setState({ caret: null });
  }, [caret, target]);

  useEffect(() => void (slide && opened.current?.follow()), [slide]);

  /**
   * Uses a press on a text that isn't open yet as the position for the caret. The press itself is cancelled, since it
   * would take the focus from the field for early typing.
   */
  function pressEarly(event: MouseEvent): void {
    const { left = 0, top = 0, width = 1 } = origin.current?.getBoundingClientRect() ?? {};
    const zoom = width / (slide?.widthPx ?? width);
    if (opened.current) return;
    event.preventDefault();
    const at = { x: (event.clientX - left) / zoom, y: (event.clientY - top) / zoom };
    const whole = event.detail > 2 ? "paragraph" : event.detail === 2 ? "word" : undefined;
    typing.setState({ caret: { ...at, whole } });
  }

  const found = textFrameOf(slide, target);
  if (!found || !slide) return null;
  const { frame, layout } = found;
  return (
    <div ref={origin} className={styles.slide}>
      <div style={frameStyle(frame)}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the text that it will hold has the role and the keys */}
        <div
          ref={content}
          className={styles.content}
          style={contentStyle(layout, text, slide.scale)}
          data-vert={layout?.vert}
          data-wrap={layout?.wrap}
          data-centered={layout?.isCentered}
          onMouseDown={pressEarly}
        />
      </div>
    </div>
  );
}
