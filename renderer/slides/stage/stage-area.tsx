/** The slide on its ground, with the rulers around it. Here the pointer's and the keys' events come in. */
import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useRef, useState } from "react";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { defineMessages, MenuAt } from "../../ui-kit/index.ts";
import { editor, hasSelection, isTyping, type Point, reportFailure, shownSlide, useEditor } from "../editor/index.ts";
import { askThemeColors } from "../format/index.ts";
import { allowPictureDrop, dropPictures } from "../pictures/index.ts";
import { RegionEdit } from "../review/index.ts";
import { holdTyping, isHoldingTyping } from "../text/index.ts";
import { Announcement } from "./announcement.tsx";
import { selectNext } from "./commands.ts";
import { elementMenu, STAGE_MENU } from "./context-menu.ts";
import { inviteInputMethod } from "./input-method.ts";
import { beginGesture, isGestureUnderWay, pointerOf } from "./pointer/machine.ts";
import { type Aim, doubleClickOn, hoverOver, pressOn, rightPressOn } from "./pointer/presses.ts";
import { Ruler } from "./rulers/ruler.tsx";
import { SceneCanvas } from "./scene/scene-canvas.tsx";
import type { SlideScene } from "./scene/slide-scene.ts";
import { SlideOverlay } from "./slide-overlay.tsx";
import styles from "./stage.module.css";
import { AT_REST, stage, useStage } from "./store.ts";
import { typeIntoSelection } from "./typing.ts";
import { STAGE_MARGIN_PX, useView } from "./use-view.ts";
import { useWheel } from "./use-wheel.ts";

const t = defineMessages({ stage: ["幻灯片编辑区", "Slide editing area"] });

export function StageArea() {
  const slide = useEditor(shownSlide);
  return slide && <SlideStage slide={slide} />;
}

/** Tells whether an event is the stage's. The layers over the slide and their pop-ups handle their own. */
function isOwn({ currentTarget, target }: MouseEvent): boolean {
  return target instanceof Element && currentTarget.contains(target) && !target.closest("[data-layers]");
}

function SlideStage({ slide }: { readonly slide: RenderSlide }) {
  const viewport = useRef<HTMLDivElement>(null);
  const scene = useRef<SlideScene>(null);
  const { widthPx, heightPx } = slide;
  const { view, zoomAt } = useView(viewport, widthPx, heightPx);
  const zoom = useEditor((state) => state.zoom);
  const showsRulers = useStage((state) => state.showsRulers);
  const [menuAt, setMenuAt] = useState<Point>();
  useWheel(viewport, zoomAt);
  useEffect(() => followEditor(viewport.current), []);
  useEffect(() => takeIdleFocus(viewport.current), []);
  useEffect(() => markReached(viewport.current), []);
  useEffect(() => (viewport.current ? inviteInputMethod(viewport.current) : undefined), []);

  function aimOf(event: MouseEvent): Aim {
    const pointer = pointerOf(event, event.currentTarget);
    return { slide, pointer, hit: scene.current?.hit(pointer) ?? [] };
  }

  function onHover(event: PointerEvent<HTMLElement>): void {
    if (!isGestureUnderWay()) event.currentTarget.style.cursor = isOwn(event) ? hoverOver(aimOf(event)) : "";
  }

  function onContextMenu(event: MouseEvent): void {
    if (event.defaultPrevented || !(event.target instanceof Node && event.currentTarget.contains(event.target))) return;
    event.preventDefault();
    if (isGestureUnderWay()) return;
    // The menu key points at nothing, and in a text that is being typed, the selection has to stay.
    if (event.button === 2 && !(event.target instanceof HTMLElement && event.target.isContentEditable)) {
      rightPressOn(aimOf(event));
    }
    setMenuAt({ x: event.clientX, y: event.clientY });
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.target !== event.currentTarget || event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key !== "Tab") typeIntoSelection(event.nativeEvent);
    else if (selectNext(event.shiftKey ? -1 : 1)) event.preventDefault();
  }

  const ground = { width: widthPx * zoom + 2 * STAGE_MARGIN_PX, height: heightPx * zoom + 2 * STAGE_MARGIN_PX };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a captured pointer's clicks arrive here, not in the viewport
    <div className={styles.area} data-stage-area onDoubleClick={(event) => isOwn(event) && doubleClickOn(aimOf(event))}>
      {showsRulers && <Ruler axis="h" slide={slide} view={view} />}
      {showsRulers && <Ruler axis="v" slide={slide} view={view} />}
      <div
        ref={viewport}
        role="application"
        aria-label={t.stage()}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys that act on the selection
        tabIndex={0}
        className={styles.viewport}
        onKeyDown={onKeyDown}
        onContextMenu={onContextMenu}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the viewport around it has the role and the keys */}
        <div
          className={styles.ground}
          style={ground}
          onPointerDown={(event) => isOwn(event) && beginGesture(event, () => pressOn(aimOf(event)))}
          onPointerMove={onHover}
          onDragOver={allowPictureDrop}
          onDrop={(event) => dropPictures(event, pointerOf(event, event.currentTarget))}
        >
          {view.width > 0 && <SceneCanvas slide={slide} view={view} scene={scene} />}
          <SlideOverlay slide={slide} />
        </div>
      </div>
      <RegionEdit slide={slide} view={view} />
      <Announcement />
      {menuAt && (
        <MenuAt
          point={menuAt}
          items={hasSelection(editor.getState()) ? elementMenu(menuAt) : STAGE_MENU}
          onClose={() => setMenuAt(undefined)}
        />
      )}
    </div>
  );
}

/** Marks the stage while it has the focus because of the Tab key. If a script gives it the focus, there is no mark. */
function markReached(viewport: HTMLElement | null): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let isTabbing = false;
  window.addEventListener("keydown", ({ key }) => (isTabbing = key === "Tab"), options);
  window.addEventListener("pointerdown", () => (isTabbing = false), options);
  viewport?.addEventListener("focus", () => viewport.toggleAttribute("data-reached", isTabbing), options);
  return () => listening.abort();
}

/**
 * Gives the stage the focus whenever nothing else has it, so that people can type at once: when a deck opens, when they
 * close a bar, or when a text has ended during a show. A page that is not in use leaves the focus where it is.
 */
function takeIdleFocus(viewport: HTMLElement | null): () => void {
  const listening = new AbortController();
  const isIdle = () => document.hasFocus() && document.activeElement === document.body;
  const take = () => {
    if (!isIdle() || document.querySelector("[data-ui-dialog]")) return;
    holdTyping();
    if (isIdle()) viewport?.focus({ preventScroll: true });
  };
  take();
  window.addEventListener("focus", take, { signal: listening.signal });
  // While the old place or its pane is still visible, people may go on there. The timeout lets a pop-up give the focus
  // back first.
  const follow = ({ target }: FocusEvent) => {
    const place = target instanceof Element ? (target.closest("[data-ui-pane]") ?? target) : null;
    setTimeout(() => place?.checkVisibility() || take());
  };
  window.addEventListener("focusout", follow, { signal: listening.signal });
  return () => listening.abort();
}

/**
 * Gives the stage the focus when typing ends, or when a shape is chosen to be drawn. A change of tool also removes the
 * old one's marks.
 */
function followEditor(viewport: HTMLElement | null): () => void {
  const takeFocus = () => viewport?.focus({ preventScroll: true });
  const hasFocus = () => viewport?.contains(document.activeElement) || document.activeElement === document.body;
  return editor.subscribe((state, before) => {
    if (isTyping(before) && !isTyping(state) && hasFocus()) {
      // The same change may open another text, in which an input method may be at work already.
      queueMicrotask(() => !isTyping(editor.getState()) && hasFocus() && !isHoldingTyping() && takeFocus());
    }
    if (state.tool === before.tool) return;
    if (!isGestureUnderWay()) stage.setState(AT_REST);
    if (state.tool.kind !== "insert") return;
    takeFocus();
    askThemeColors(state.current).catch(reportFailure);
  });
}
