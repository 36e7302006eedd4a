import type { AnimationEffect } from "../../../pptx-runtime/contract/index.ts";
import { type GallerySection, Icon, type RibbonGallery, type RibbonTab } from "../../ui-kit/index.ts";
import {
  canEditSlide,
  type EditorCommand,
  type EditorState,
  hasSelection,
  ON_SLIDE,
  togglePane,
} from "../editor/index.ts";
import { addAnimation, animateByParagraph, setAnimation } from "./commands.ts";
import { EffectIcon } from "./effect-icon.tsx";
import { EFFECTS } from "./playing/effects.ts";
import { previewAnimations } from "./preview.tsx";
import { effectNames, t } from "./texts.ts";

const isEffect = (id: string): id is AnimationEffect => Object.hasOwn(EFFECTS, id);

const BY_CLASS: readonly GallerySection[] = (["entrance", "emphasis", "exit", "path"] as const).map((kind) => ({
  title: t[kind],
  items: Object.keys(EFFECTS)
    .filter(isEffect)
    .filter((id) => EFFECTS[id].kind === kind)
    .map((id) => ({ id, label: effectNames[id], preview: <EffectIcon effect={id} size={24} /> })),
}));
const WITH_NONE = [{ items: [{ id: "none", label: t.none, preview: <Icon name="none" size={24} /> }] }, ...BY_CLASS];

const EFFECT_GALLERY = {
  kind: "gallery",
  enabled: (state: EditorState) => canEditSlide(state) && hasSelection(state) && !state.enteredGroupId,
  whyUnavailable: (state: EditorState) => (canEditSlide(state) ? t.selectFirst() : ON_SLIDE.whyUnavailable(state)),
  columns: 5,
  itemWidth: 68,
  itemHeight: 40,
  captions: true,
} as const;

const setGallery: RibbonGallery<EditorState> = {
  ...EFFECT_GALLERY,
  label: t.animations,
  icon: "animation",
  inline: 10,
  sections: () => WITH_NONE,
  selected: ({ animations, selectedIds }) =>
    animations.find(({ sourceId }) => selectedIds.includes(sourceId))?.effect ?? (selectedIds[0] && "none"),
  async pick(id, state) {
    await setAnimation(isEffect(id) ? id : "none", state);
    await previewAnimations(state, state.selectedIds);
  },
};

const addGallery: RibbonGallery<EditorState> = {
  ...EFFECT_GALLERY,
  label: t.add,
  icon: "add",
  sections: () => BY_CLASS,
  pick: (id, state) => isEffect(id) && addAnimation(id, state),
};

const preview: EditorCommand = {
  id: "animations.preview",
  label: t.preview,
  icon: "play",
  enabled: (state) => canEditSlide(state) && state.animations.length > 0,
  whyUnavailable: t.noAnimations,
  run: (state) => previewAnimations(state),
};

const pane: EditorCommand = {
  id: "animations.pane",
  label: t.pane,
  icon: "panelRight",
  ...ON_SLIDE,
  checked: (state) => state.pane === "animations",
  run: () => togglePane("animations"),
};

/** Whether the selected text is animated by paragraph or, if it has no animation, whether the next one will be. */
function isByParagraph({ animations, selectedIds, animByParagraph }: EditorState): boolean {
  const own = animations.filter(({ sourceId }) => selectedIds.includes(sourceId));
  return own.length > 0 ? own.some(({ paragraph }) => paragraph !== undefined) : animByParagraph;
}

const byParagraph: EditorCommand = {
  id: "animations.byParagraph",
  label: t.byParagraph,
  description: t.byParagraphNote,
  icon: "paragraph",
  ...ON_SLIDE,
  checked: isByParagraph,
  run: (state) => animateByParagraph(!isByParagraph(state), state),
};

export const ANIMATIONS_TAB: RibbonTab<EditorState> = {
  id: "animations",
  label: t.animations,
  groups: [
    { id: "preview", label: t.preview, icon: "play", items: [preview] },
    { id: "effects", label: t.animations, icon: "animation", items: [setGallery] },
    { id: "advanced", label: t.advanced, icon: "add", items: [addGallery, byParagraph, pane] },
  ],
};
