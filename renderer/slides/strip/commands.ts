/** The strip's menu, and the keys that act while it has the focus. */
import { clamp } from "../../../shared/index.ts";
import type { MenuEntry } from "../../ui-kit/index.ts";
import { CLIPBOARD_ENTRIES } from "../clipboard/index.ts";
import { formatBackground } from "../design/index.ts";
import { type EditorCommand, type EditorState, selectedSlideIndices } from "../editor/index.ts";
import {
  addSection,
  collapseSection,
  type Drop,
  deleteSlides,
  duplicateSlides,
  layoutSubmenu,
  moveSelectedSlides,
  newSlide,
  resetSlide,
  SLIDE_ENTRIES,
  sectionOf,
} from "../whole-slides/index.ts";
import { pickSlide, showSlides } from "./slide-selection.ts";

const PAGE = 5;

const duplicate = { ...duplicateSlides, keys: ["Mod+D"] };
const remove = { ...deleteSlides, keys: ["Delete", "Backspace"] };

export const SLIDE_MENU: readonly MenuEntry<EditorState>[] = [
  ...CLIPBOARD_ENTRIES,
  "separator",
  newSlide,
  duplicate,
  remove,
  addSection,
  "separator",
  layoutSubmenu,
  resetSlide,
  formatBackground,
  ...SLIDE_ENTRIES,
];

function key(chord: string, run: EditorCommand["run"]): EditorCommand {
  return { id: `strip.${chord}`, label: chord, keys: [chord], run };
}

/** The index of the slide that is this number of rows away. Slides in collapsed sections have no row. */
function slideBy(state: EditorState, rows: number): number {
  const collapsed = state.sections.filter(({ id }) => state.collapsedSectionIds.includes(id));
  const unseen = new Set(collapsed.flatMap(({ slideIndices }) => slideIndices));
  const shown = [...state.slides.keys()].filter((index) => index === state.current || !unseen.has(index));
  return shown[clamp(shown.indexOf(state.current) + rows, 0, shown.length - 1)] ?? state.current;
}

/** The position after moving the selection by this number of slides, or the end of the deck. */
function dropBy(state: EditorState, slides: number): Drop {
  const selected = selectedSlideIndices(state);
  const passed = clamp((selected.at(slides < 0 ? 0 : -1) ?? 0) + slides, 0, state.slides.length - 1);
  return { before: slides < 0 ? passed : passed + 1, sectionId: sectionOf(state.sections, passed)?.id };
}

function collapseCurrent({ sections, current }: EditorState, isCollapsed: boolean): void {
  const section = sectionOf(sections, current);
  if (section) collapseSection(section.id, isCollapsed);
}

const STEPS = { ArrowUp: -1, ArrowDown: 1, PageUp: -PAGE, PageDown: PAGE, Home: -Infinity, End: Infinity };
const MOVES = {
  "Mod+ArrowUp": -1,
  "Mod+ArrowDown": 1,
  "Mod+Shift+ArrowUp": -Infinity,
  "Mod+Shift+ArrowDown": Infinity,
};

export const STRIP_KEYS: readonly EditorCommand[] = [
  duplicate,
  remove,
  { ...newSlide, keys: ["Enter"] },
  ...Object.entries(STEPS).flatMap(([name, rows]) => [
    key(name, (state) => pickSlide(slideBy(state, rows))),
    key(`Shift+${name}`, (state) => pickSlide(slideBy(state, rows), { shiftKey: true })),
  ]),
  ...Object.entries(MOVES).map(([chord, by]) => key(chord, () => moveSelectedSlides((state) => dropBy(state, by)))),
  key("ArrowLeft", (state) => collapseCurrent(state, true)),
  key("ArrowRight", (state) => collapseCurrent(state, false)),
  key("Mod+A", ({ slides, current }) => showSlides([...slides.keys()], current)),
  { ...key("Escape", ({ current }) => pickSlide(current)), enabled: (state) => state.chosenSlideIds.length > 1 },
];
