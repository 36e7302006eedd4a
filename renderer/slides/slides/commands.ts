import type { Submenu } from "../../ui-kit/index.ts";
import { canEditSlide, type EditorCommand, type EditorState, selectedSlideIndices } from "../editor/index.ts";
import { layoutName } from "./layout-names.ts";
import { t } from "./messages.ts";
import {
  canDeleteSlides,
  duplicateSelectedSlides,
  editSelectedSlides,
  insertSlides,
  inTurn,
  onSlide,
  removeSlides,
} from "./slide-list.ts";

export const ON_SLIDES = { enabled: canEditSlide, whyUnavailable: t.closeMaster };

/** After the selected slides. Unless a layout is named, it is the one for a title with content. */
export function addSlide(chosenLayout?: string): Promise<void> {
  return inTurn((state) => {
    const last = selectedSlideIndices(state).at(-1) ?? 0;
    const usual =
      state.layouts.find(({ layoutType }) => layoutType === "obj") ??
      state.layouts.find(({ placeholders }) => placeholders.some(({ type }) => type === "title"));
    const layoutPath = chosenLayout ?? usual?.path;
    return insertSlides(state, last + 1, 1, [
      layoutPath
        ? { op: "addSlideWithLayout", ...onSlide(last), layoutPath }
        : { op: "addBlankSlide", ...onSlide(last) },
    ]);
  });
}

export function setLayout(layoutPath: string): Promise<void> {
  return editSelectedSlides((where) => ({ op: "setSlideLayout", ...where, layoutPath }));
}

export const newSlide: EditorCommand = {
  id: "slides.new",
  label: t.newSlide,
  icon: "newSlide",
  keys: ["Mod+M"],
  ...ON_SLIDES,
  run: () => addSlide(),
};

export const layoutSubmenu: Submenu<EditorState> = {
  kind: "submenu",
  label: t.layout,
  icon: "layout",
  ...ON_SLIDES,
  items: ({ layouts }) =>
    layouts.map(({ path, name }) => ({
      id: `slides.layout.${path}`,
      label: layoutName(name),
      run: () => setLayout(path),
    })),
};

export const resetSlide: EditorCommand = {
  id: "slides.reset",
  label: t.resetSlide,
  description: t.resetNote,
  icon: "reset",
  ...ON_SLIDES,
  run: () => editSelectedSlides((where) => ({ op: "setSlideLayout", ...where })),
};

export const duplicateSlides: EditorCommand = {
  id: "slides.duplicate",
  label: t.duplicate,
  icon: "duplicate",
  ...ON_SLIDES,
  run: duplicateSelectedSlides,
};

export const deleteSlides: EditorCommand = {
  id: "slides.delete",
  label: t.delete,
  icon: "delete",
  enabled: canDeleteSlides,
  whyUnavailable: (state) => (state.master ? t.closeMaster() : t.keepOne()),
  run: () => inTurn(removeSlides),
};

const areHidden = (state: EditorState) => selectedSlideIndices(state).every((index) => state.slides[index]?.hidden);

export const hideSlides: EditorCommand = {
  id: "slides.hide",
  label: t.hide,
  description: t.hideNote,
  icon: "eyeOff",
  ...ON_SLIDES,
  checked: areHidden,
  run: (state) => editSelectedSlides((where) => ({ op: "setHidden", ...where, hidden: !areHidden(state) })),
};
