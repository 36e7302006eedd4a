/** Edits the text of a shape directly on the sheet. The text is saved in the workbook after each pause in typing. */
import type { IUndoRedoItem } from "@univerjs/core";
import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef } from "react";
import type { VisualObject } from "../../../../shared/workbook/index.ts";
import type { TextLook } from "../../../sheet-drawings/index.ts";
import { defineMessages, isChrome, isComposing, isTextField } from "../../../ui-kit/index.ts";
import { historyOf, openText } from "../../grid/index.ts";
import { storedVisuals, view } from "../../view/index.ts";
import { visualStore } from "../layer/visual-store.ts";
import { findShownVisual } from "../shown-visuals.ts";
import { openShapeText, type ShapeTextView } from "./shape-text-view.ts";
import { editShape } from "./visual-changes.ts";

const t = defineMessages({ text: ["形状中的文字", "Text in the shape"] });

const PAUSE_MS = 300;

const endTyping = () => visualStore.setState({ typing: undefined });

/** Beside frozen cells, an object is drawn in several panes, and may be out of sight in some. */
function isMostlyVisible(field: HTMLElement, id: string): boolean {
  const seenOf = (one: Element) => {
    const [box, pane] = [one, one.closest(".visual-pane") ?? one].map((part) => part.getBoundingClientRect());
    if (!box || !pane) return 0;
    const width = Math.min(box.right, pane.right) - Math.max(box.left, pane.left);
    return Math.max(0, width) * Math.max(0, Math.min(box.bottom, pane.bottom) - Math.max(box.top, pane.top));
  };
  const frames = [...document.querySelectorAll(`[data-visual="${CSS.escape(id)}"]`)];
  const own = field.closest("[data-visual]");
  return own === frames.reduce((most, one) => (seenOf(one) > seenOf(most) ? one : most), frames[0] ?? field);
}

function paragraphsInFile(id: string): VisualObject["paragraphs"] {
  const lazy = view.lazyWorkbookRef.current;
  return lazy && storedVisuals(lazy).find((visual) => visual.id === id)?.paragraphs;
}

interface Props {
  readonly visual: VisualObject;
  readonly look: TextLook;
}

export function ShapeTextField({ visual: { id, text = "" }, look }: Props) {
  const field = useRef<HTMLDivElement>(null);
  const typed = useRef<ShapeTextView>(undefined);
  /** The last text that was saved in the workbook. */
  const kept = useRef(text);
  const isNew = useRef(visualStore.getState().typing?.inserted !== undefined).current;
  const shown = useRef(look.paragraphs);
  shown.current = look.paragraphs;

  useLayoutEffect(() => {
    const element = field.current;
    if (!element) return;
    let step: IUndoRedoItem | undefined = visualStore.getState().typing?.inserted;
    let pause: ReturnType<typeof setTimeout> | undefined;
    let [hasTyped, isEnding] = [false, false];
    const keep = () => {
      clearTimeout(pause);
      const shape = findShownVisual(view, id);
      const { gridRef } = view;
      const unitId = gridRef.current?.api.getActiveWorkbook()?.getId();
      const now = opened.text();
      const isInWord = opened.isComposing() && !isEnding;
      // The placeholder text of a new shape is removed if nothing was typed. If there are frozen cells, the text may
      // have been typed in another pane.
      const isLeftEmpty = isNew && shape?.text === kept.current;
      if (!(hasTyped || isLeftEmpty) || isInWord || now === kept.current) return;
      if (!shape || !gridRef.current || !unitId) return;
      kept.current = now;
      const change = () => editShape(view, shape, { text: now });
      step = historyOf(gridRef.current).renew(unitId, step, change);
    };
    const opened = openShapeText(element, {
      text: isNew ? "" : kept.current,
      placeholder: isNew ? kept.current : undefined,
      label: t.text(),
      earlier: () => paragraphsInFile(id) ?? shown.current,
      onChange() {
        hasTyped = true;
        // The typed text has been saved, so another field doesn't have to insert it.
        const { typing } = visualStore.getState();
        if (typing?.inserted || typing?.typed) visualStore.setState({ typing: {} });
        clearTimeout(pause);
        pause = setTimeout(keep, PAUSE_MS);
      },
    });
    typed.current = opened;
    const close = openText(keep);
    if (isMostlyVisible(element, id)) {
      opened.focus();
      const begun = visualStore.getState().typing?.typed;
      if (begun) opened.type(begun);
    }
    return () => {
      isEnding = true;
      keep();
      close();
      opened.close();
      // Undoing the insertion removes the shape. If it is restored later, its text must not be opened again.
      if (!findShownVisual(view, id)) endTyping();
    };
  }, [id, isNew]);

  // An undo may change the text while the field is open.
  useLayoutEffect(() => {
    if (kept.current === text) return;
    kept.current = text;
    typed.current?.show(text);
  }, [text]);

  function press(event: KeyboardEvent): void {
    if (event.key !== "Escape" || isComposing(event.nativeEvent)) return;
    event.preventDefault();
    field.current?.closest<HTMLElement>("[data-visual]")?.focus({ preventScroll: true });
    endTyping();
  }
  /** Clicks beside the lines also set the caret. */
  function pressAround(event: MouseEvent): void {
    if (event.target !== event.currentTarget) return;
    event.preventDefault();
    typed.current?.focus();
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only leads to the field
    <div
      className="shape-text"
      style={look.box}
      onPointerDown={(event) => event.stopPropagation()}
      onMouseDown={pressAround}
      onDoubleClick={(event) => event.stopPropagation()}
      onContextMenu={(event) => event.stopPropagation()}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the editor makes a text box of it */}
      <div
        ref={field}
        onKeyDown={press}
        onBlur={({ currentTarget, relatedTarget }) => {
          // Buttons of the ribbon and other windows only take the focus temporarily.
          const isBorrowed = isChrome(relatedTarget) && !isTextField(relatedTarget);
          if (document.activeElement !== currentTarget && !isBorrowed) endTyping();
        }}
      />
    </div>
  );
}
