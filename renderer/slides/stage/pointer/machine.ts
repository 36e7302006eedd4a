/** Pointer work: one gesture at a time, from a press to its release. Each kind of gesture has a file of its own. */
import type { PointerEvent as ReactPointerEvent } from "react";
import { currentSlide, editor, type Point, reportFailure } from "../../editor/index.ts";
import { AT_REST, stage } from "../store.ts";

/** The pointer's place in the slide's pixels, with the keys that are held. */
export interface Pointer extends Point {
  readonly shift: boolean;
  readonly alt: boolean;
  readonly ctrl: boolean;
  /** Ctrl, or Cmd. */
  readonly mod: boolean;
  readonly zoom: number;
}

export interface Gesture {
  readonly cursor?: string;
  move(pointer: Pointer): void;
  /** Ends the gesture with its edit. The stage is at rest again by now. May return a promise. */
  release(pointer: Pointer): unknown;
  /** Called at the end of every gesture, also of one that was broken off. */
  leave?(): void;
}

const DRAG_THRESHOLD_PX = 3;

let isUnderWay = false;

export function isGestureUnderWay(): boolean {
  return isUnderWay;
}

type Held = Pick<MouseEvent, "shiftKey" | "altKey" | "ctrlKey" | "metaKey">;
type Located = Held & Pick<MouseEvent, "clientX" | "clientY">;

function heldKeys({ shiftKey, altKey, ctrlKey, metaKey }: Held) {
  return { shift: shiftKey, alt: altKey, ctrl: ctrlKey, mod: ctrlKey || metaKey };
}

/** The place of an event on the slide. `within` is the stage's area, or anything in it. */
export function pointerOf(event: Located, within: Element): Pointer {
  const { zoom } = editor.getState();
  const page = within.closest("[data-stage-area]")?.querySelector("[data-slide]") ?? within;
  const { left, top } = page.getBoundingClientRect();
  return { x: (event.clientX - left) / zoom, y: (event.clientY - top) / zoom, zoom, ...heldKeys(event) };
}

export function hasLeft(press: Pointer, pointer: Pointer): boolean {
  return Math.hypot(pointer.x - press.x, pointer.y - press.y) * pointer.zoom > DRAG_THRESHOLD_PX;
}

/** A click, unless the pointer leaves the place of the press. Then it is the gesture that `drag` makes. */
export function clickOrDrag(press: Pointer, click: () => unknown, drag: () => Gesture | undefined): Gesture {
  let dragging: Gesture | undefined;
  return {
    get cursor() {
      return dragging?.cursor ?? "";
    },
    move(pointer) {
      if (hasLeft(press, pointer)) dragging ??= drag();
      dragging?.move(pointer);
    },
    release: (pointer) => (dragging ? dragging.release(pointer) : click()),
    leave: () => dragging?.leave?.(),
  };
}

/** Follows the pointer of this press until it is released, Escape is pressed, or another slide comes on the stage. */
export function beginGesture(press: ReactPointerEvent, make: (pointer: Pointer) => Gesture | undefined): void {
  const area = press.currentTarget.closest<HTMLElement>("[data-stage-area]");
  if (!area || press.button !== 0 || isUnderWay) return;
  press.stopPropagation();
  let last = pointerOf(press, area);
  const gesture = make(last);
  if (!gesture) return;

  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  const unsubscribe = editor.subscribe((state, before) => {
    // Others may move the slide to another place during the gesture.
    const isAnother = currentSlide(state)?.slideId !== currentSlide(before)?.slideId;
    const isElsewhere = isAnother || state.master?.index !== before.master?.index;
    if (isElsewhere || state.documentKey !== before.documentKey) end();
  });
  const end = () => {
    isUnderWay = false;
    listening.abort();
    unsubscribe();
    area.style.cursor = "";
    gesture.leave?.();
    stage.setState(AT_REST);
  };
  const move = (pointer: Pointer) => {
    last = pointer;
    gesture.move(pointer);
    if (gesture.cursor) area.style.cursor = gesture.cursor;
  };
  const onMove = (event: PointerEvent) => event.pointerId === press.pointerId && move(pointerOf(event, area));
  const onUp = async (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return;
    end();
    try {
      await gesture.release(pointerOf(event, area));
    } catch (error) {
      reportFailure(error);
    }
  };
  const onKey = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Escape") end();
    else move({ ...last, ...heldKeys(event) });
  };

  isUnderWay = true;
  area.setPointerCapture(press.pointerId);
  window.addEventListener("pointermove", onMove, options);
  window.addEventListener("pointerup", onUp, options);
  window.addEventListener("pointercancel", end, options);
  window.addEventListener("keydown", onKey, options);
  window.addEventListener("keyup", onKey, options);
}
