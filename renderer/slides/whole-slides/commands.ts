import type { CanonicalOp } from "../../../pptx-runtime/contract/index.ts";
import type { Submenu } from "../../ui-kit/index.ts";
import {
  canEditSlide,
  currentSlide,
  type EditorCommand,
  type EditorState,
  editor,
  select,
  selectedSlideIndices,
} from "../editor/index.ts";
import { footersAfter } from "./footers.ts";
import { designsFor, emptyPlaceholders, layoutAfter } from "./layout-in-use.ts";
import { layoutName } from "./layout-names.ts";
import {
  canDeleteSlides,
  duplicateSelectedSlides,
  editSelectedSlides,
  forSelectedSlides,
  insertSlides,
  onSlide,
  removeSlides,
  transact,
} from "./slide-list.ts";
import { t } from "./texts.ts";

export const ON_SLIDES = { enabled: canEditSlide, whyUnavailable: t.closeMaster };

/** Adds a slide after the selected ones. */
export function addSlide(chosenLayout?: string): Promise<void> {
  const { editing, editingCell } = editor.getState();
  // Text that is typed from here on is meant for the new slide, and not for an element of this one.
  if (!editing && !editingCell) select([]);
  return forSelectedSlides(async (state) => {
    const last = selectedSlideIndices(state).at(-1) ?? 0;
    const layoutPath = chosenLayout ?? layoutAfter(state.slides[last], state.layouts)?.path;
    const op = layoutPath ? ({ op: "addSlideWithLayout", layoutPath } as const) : ({ op: "addBlankSlide" } as const);
    const headerFooter = await footersAfter(state, last);
    return insertSlides(state, last, [{ ...op, ...onSlide(last), headerFooter }]);
  });
}

export function setLayout(layoutPath: string): Promise<unknown> {
  return forSelectedSlides((state) =>
    transact(
      selectedSlideIndices(state).flatMap((slide): CanonicalOp[] => [
        ...emptyPlaceholders(state.slides[slide]).map(
          ({ sourceId }): CanonicalOp => ({ op: "deleteElement", target: { slide, el: sourceId } }),
        ),
        { op: "setSlideLayout", ...onSlide(slide), layoutPath },
      ]),
    ),
  );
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
  items: (state) =>
    designsFor(currentSlide(state), state.layouts).flatMap(({ name: design, layouts }, _, { length }) => [
      ...(length > 1 ? [{ kind: "heading" as const, label: design }] : []),
      ...layouts.map(({ path, name }) => ({
        id: `slides.layout.${path}`,
        label: layoutName(name),
        run: () => setLayout(path),
      })),
    ]),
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
  run: () => forSelectedSlides(removeSlides),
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

/**
 * Other commands for the selected slides. They stand in the strip's menu, and in the pop-up of "New Slide" below its
 * layouts.
 */
export const SLIDE_ENTRIES: readonly EditorCommand[] = [hideSlides];
