import type { SectionInfo } from "../../../pptx-runtime/contract/index.ts";
import { askName, type MenuEntry } from "../../ui-kit/index.ts";
import { api, canEditSlide, type EditorCommand, type EditorState, editDeck, editor } from "../editor/index.ts";
import { ON_SLIDES } from "./commands.ts";
import { inTurn, sectionOf } from "./slide-list.ts";
import { t } from "./texts.ts";

/** The engine's name for the section that it creates for the slides before the first added section. */
const DEFAULT_SECTION = "Default Section";

export function sectionName({ name }: SectionInfo): string {
  return name === DEFAULT_SECTION ? t.defaultSection() : name || t.untitledSection();
}

export function collapseSection(id: string, isCollapsed: boolean): void {
  const others = editor.getState().collapsedSectionIds.filter((other) => other !== id);
  editor.setState({ collapsedSectionIds: isCollapsed ? [...others, id] : others });
}

function askSectionName(title: string, initial: string): Promise<string | null> {
  return askName({ title, label: t.sectionName(), initial, maxLength: 255 });
}

export async function renameSection(section: SectionInfo): Promise<void> {
  const name = await askSectionName(t.renameSection(), sectionName(section));
  if (name) await api.renameSection({ id: section.id, name });
}

export const addSection: EditorCommand = {
  id: "sections.add",
  label: t.addSection,
  icon: "section",
  ...ON_SLIDES,
  async run() {
    const name = await askSectionName(t.addSection(), t.untitledSection());
    if (name) await inTurn(({ current }) => api.addSection({ atSlideIndex: current, name }));
  },
};

const WITH_SECTIONS = { enabled: (state: EditorState) => canEditSlide(state) && state.sections.length > 0 };

const ON_ALL_SECTIONS: readonly MenuEntry<EditorState>[] = [
  { id: "sections.removeAll", label: t.removeSections, ...WITH_SECTIONS, run: () => api.setSections([]) },
  "separator",
  {
    id: "sections.collapseAll",
    label: t.collapseAll,
    ...WITH_SECTIONS,
    run: ({ sections }) => editor.setState({ collapsedSectionIds: sections.map(({ id }) => id) }),
  },
  {
    id: "sections.expandAll",
    label: t.expandAll,
    ...WITH_SECTIONS,
    run: () => editor.setState({ collapsedSectionIds: [] }),
  },
];

/** The menu of a section, by default the current slide's. */
export function sectionMenu(state: EditorState, section = sectionOf(state.sections, state.current)) {
  const on = (act: (section: SectionInfo) => unknown, isPossible = true) => ({
    enabled: () => section !== undefined && isPossible,
    run: () => section && act(section),
  });
  const move = (dir: "up" | "down", outermost: SectionInfo | undefined) =>
    on(({ id }) => inTurn(() => editDeck(() => api.moveSection({ id, dir }))), section?.id !== outermost?.id);
  const entries: MenuEntry<EditorState>[] = [
    { id: "sections.rename", label: t.renameSection, icon: "edit", ...on(renameSection) },
    { id: "sections.up", label: t.sectionUp, icon: "arrowUp", ...move("up", state.sections[0]) },
    { id: "sections.down", label: t.sectionDown, icon: "arrowDown", ...move("down", state.sections.at(-1)) },
    "separator",
    {
      id: "sections.remove",
      label: t.removeSection,
      description: t.removeSectionNote,
      icon: "delete",
      ...on(({ id }) => api.removeSection({ id })),
    },
  ];
  return [...entries, ...ON_ALL_SECTIONS];
}
