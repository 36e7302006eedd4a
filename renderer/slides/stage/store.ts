/** The state of the stage: the present gesture, and the rulers, guides and grid that are switched on. */
import { createStore, useStore } from "zustand";
import type { PxRect, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { editor, type Point, shownSlide, useEditor } from "../editor/index.ts";
import type { Guide, Spacing } from "./rules/snapping.ts";

/** The lines and boxes that a gesture draws over the slide. */
export interface Marks {
  readonly marquee?: PxRect;
  readonly alignments?: readonly Guide[];
  readonly spacings?: readonly Spacing[];
  readonly sites?: readonly Point[];
  readonly gluedTo?: Point | undefined;
  readonly note?: { readonly at: Point; readonly text: string };
}

interface StageState {
  /** The slide as the gesture would leave it. It is drawn in place of the shown slide. */
  readonly draft: RenderSlide | null;
  readonly marks: Marks;
  /** The person's own guides. Their `pos` is a fraction of the slide. */
  readonly guides: readonly Guide[];
  readonly showsRulers: boolean;
  readonly showsGuides: boolean;
  readonly showsGrid: boolean;
}

export const AT_REST = { draft: null, marks: {} } as const satisfies Partial<StageState>;

export const CENTER_GUIDES: readonly Guide[] = [
  { axis: "v", pos: 0.5 },
  { axis: "h", pos: 0.5 },
];

export const stage = createStore<StageState>(() => ({
  ...AT_REST,
  guides: CENTER_GUIDES,
  showsRulers: false,
  showsGuides: false,
  showsGrid: false,
}));

export function useStage<Value>(selector: (state: StageState) => Value): Value {
  return useStore(stage, selector);
}

export function useDrawnSlide(): RenderSlide | undefined {
  const slide = useEditor(shownSlide);
  return useStage((state) => state.draft) ?? slide;
}

/** The slide on the stage. A gesture asks for it at every move, since an answer or an agent may have changed it. */
export function slideNow(): RenderSlide | undefined {
  return shownSlide(editor.getState());
}
