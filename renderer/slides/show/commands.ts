import { createStore } from "zustand";
import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import type { RibbonTab } from "../../ui-kit/index.ts";
import { commitTransientEdits, currentSlide, type EditorCommand, type EditorState, ON_SLIDE } from "../editor/index.ts";
import { hideSlides } from "../whole-slides/index.ts";
import { neighbourOf } from "./scenes.ts";
import type { PresentationMode } from "./session.ts";
import { t } from "./texts.ts";

interface Show {
  readonly mode: PresentationMode;
  /** The id of the slide to begin with. Others may move it until the show is ready. */
  readonly firstId: string;
}

export const running = createStore<{ show: Show | null }>(() => ({ show: null }));

async function start(mode: PresentationMode, first: RenderSlide | undefined): Promise<void> {
  if (!first) throw new Error(t.allHidden());
  await commitTransientEdits();
  running.setState({ show: { mode, firstId: first.slideId ?? "" } });
}

const STARTER = { ...ON_SLIDE, inTextFields: true };

const showFromStart: EditorCommand = {
  ...STARTER,
  id: "show.fromStart",
  label: t.fromStart,
  icon: "present",
  keys: ["F5"],
  run: ({ slides }) => start("show", slides[neighbourOf(slides, -1, 1) ?? -1]),
};

export const showFromCurrent: EditorCommand = {
  ...STARTER,
  id: "show.fromCurrent",
  label: t.fromCurrent,
  icon: "presentFromHere",
  keys: ["Shift+F5"],
  run: (state) => start("show", currentSlide(state)),
};

const presenterView: EditorCommand = {
  ...STARTER,
  id: "show.presenter",
  label: t.presenter,
  description: t.presenterNote,
  icon: "presenter",
  keys: ["Alt+F5"],
  run: (state) => start("presenter", currentSlide(state)),
};

export const SHOW_TAB: RibbonTab<EditorState> = {
  id: "slide-show",
  label: t.show,
  groups: [
    { id: "start", label: t.start, icon: "present", items: [showFromStart, showFromCurrent, presenterView] },
    { id: "set-up", label: t.setUp, icon: "eyeOff", items: [hideSlides] },
  ],
};
