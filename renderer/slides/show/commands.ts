import { createStore } from "zustand";
import type { RibbonTab } from "../../ui-kit/index.ts";
import { commitTransientEdits, type EditorCommand, type EditorState, ON_SLIDE } from "../editor/index.ts";
import { hideSlides } from "../whole-slides/index.ts";
import { neighbourOf } from "./scenes.ts";
import type { PresentationMode } from "./session.ts";
import { t } from "./texts.ts";

export const running = createStore<{ show: { mode: PresentationMode; first: number } | null }>(() => ({ show: null }));

async function start(mode: PresentationMode, first: number | undefined): Promise<void> {
  if (first === undefined) throw new Error(t.allHidden());
  await commitTransientEdits();
  running.setState({ show: { mode, first } });
}

const STARTER = { ...ON_SLIDE, inTextFields: true };

const showFromStart: EditorCommand = {
  ...STARTER,
  id: "show.fromStart",
  label: t.fromStart,
  icon: "present",
  keys: ["F5"],
  run: ({ slides }) => start("show", neighbourOf(slides, -1, 1)),
};

export const showFromCurrent: EditorCommand = {
  ...STARTER,
  id: "show.fromCurrent",
  label: t.fromCurrent,
  icon: "presentFromHere",
  keys: ["Shift+F5"],
  run: ({ current }) => start("show", current),
};

const presenterView: EditorCommand = {
  ...STARTER,
  id: "show.presenter",
  label: t.presenter,
  description: t.presenterNote,
  icon: "presenter",
  keys: ["Alt+F5"],
  run: ({ current }) => start("presenter", current),
};

export const SHOW_TAB: RibbonTab<EditorState> = {
  id: "slide-show",
  label: t.show,
  groups: [
    { id: "start", label: t.start, icon: "present", items: [showFromStart, showFromCurrent, presenterView] },
    { id: "set-up", label: t.setUp, icon: "eyeOff", items: [hideSlides] },
  ],
};
