/** How the pens are set, and the strokes that the slide does not show yet. */
import { createStore } from "zustand";
import { prepareSlides } from "../drawing/index.ts";
import { api, editSlide, FIT_WIDTH } from "../editor/index.ts";
import { type InkStroke, type Pen, rasterizeInkStroke } from "./stroke.ts";

interface InkState extends Readonly<Record<Pen, Pick<InkStroke, "color" | "width">>> {
  /** The pen for which colour and width are chosen. */
  readonly lastPen: Pen;
  readonly drawing: InkStroke | null;
  readonly drying: readonly InkStroke[];
}

export const ink = createStore<InkState>(() => ({
  pen: { color: "000000", width: 2 },
  highlighter: { color: "FFEB00", width: 16 },
  lastPen: "pen",
  drawing: null,
  drying: [],
}));

export function setPen(change: Partial<InkState[Pen]>): void {
  ink.setState((state) => ({ [state.lastPen]: { ...state[state.lastPen], ...change } }));
}

/** Adds a stroke. It is shown as ink until its picture can be painted. */
export async function addStroke(stroke: InkStroke): Promise<void> {
  ink.setState(({ drying }) => ({ drying: [...drying, stroke] }));
  try {
    const picture = rasterizeInkStroke(stroke);
    const added = await editSlide((slideIndex) => api.addInk({ slideIndex, ...picture, ...FIT_WIDTH }));
    const { ready, release } = prepareSlides(added ? [added.slide] : []);
    await ready.finally(release);
  } finally {
    ink.setState(({ drying }) => ({ drying: drying.filter((other) => other !== stroke) }));
  }
}
