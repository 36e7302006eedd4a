import type { TransitionKind } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages, Icon, type RibbonGallery, type RibbonTab } from "../../ui-kit/index.ts";
import { DrawnIcon, startPreview } from "../animations/index.ts";
import { prepareSlides } from "../drawing/index.ts";
import {
  api,
  canEditSlide,
  type EditorCommand,
  type EditorState,
  editor,
  inOneStep,
  ON_SLIDE,
  selectedSlideIndices,
  setStatus,
  withIndexesIn,
} from "../editor/index.ts";
import { DRAWINGS } from "./kind-drawings.tsx";
import { TransitionView } from "./transition-view.tsx";

const t = defineMessages({
  transitions: ["切换", "Transitions"],
  toThisSlide: ["切换到此幻灯片", "Transition to this slide"],
  preview: ["预览", "Preview"],
  apply: ["应用", "Apply"],
  toAll: ["应用到全部", "Apply to all"],
  noTransition: ["此幻灯片没有切换效果", "This slide has no transition"],
  set: ["切换效果：{name}", "Transition: {name}"],
  setForAll: ["已将切换效果应用到全部幻灯片", "The transition was applied to all slides"],
  refused: ["无法更改切换效果", "The transition could not be changed"],
  none: ["无", "None"],
  morph: ["平滑", "Morph"],
  fade: ["淡入淡出", "Fade"],
  push: ["推入", "Push"],
  wipe: ["擦除", "Wipe"],
  split: ["分割", "Split"],
  circle: ["圆形", "Circle"],
  cover: ["覆盖", "Cover"],
  pull: ["揭开", "Uncover"],
  dissolve: ["溶解", "Dissolve"],
  zoom: ["缩放", "Zoom"],
  random: ["随机", "Random"],
});

const isDrawn = (id: string): id is keyof typeof DRAWINGS => Object.hasOwn(DRAWINGS, id);
const isKind = (id: string): id is TransitionKind => id === "none" || isDrawn(id);
const ITEMS = [
  { id: "none", label: t.none, preview: <Icon name="none" size={24} /> },
  ...Object.keys(DRAWINGS)
    .filter(isDrawn)
    .map((id) => ({ id, label: t[id], preview: <DrawnIcon size={24}>{DRAWINGS[id]}</DrawnIcon> })),
];
const SECTIONS = [{ items: ITEMS }];

const EVERY_SLIDE = -1;

function setTransition(kind: TransitionKind, slideIndices: readonly number[]): Promise<void> {
  const { slides } = editor.getState();
  return inOneStep(async () => {
    for (const slideIndex of slideIndices) {
      if (!(await withIndexesIn(slides, () => api.setTransition({ slideIndex, kind })))) throw new Error(t.refused());
    }
  });
}

async function previewTransition(kind: TransitionKind, { slides, current }: EditorState): Promise<void> {
  const sideAt = async (index: number) => {
    const slide = slides[index];
    if (!slide) return undefined;
    const { ready, release } = prepareSlides([slide]);
    await ready.finally(release);
    return { slide, states: new Map(), shapeKeys: await api.getShapeKeys(index) };
  };
  if (kind === "none") return;
  const previous = slides.findLastIndex(({ hidden }, index) => index < current && !hidden);
  const [from, to] = await Promise.all([sideAt(previous), sideAt(current)]);
  if (!to) return;
  const passage = { kind, from, to, seed: performance.now() };
  startPreview(current, ({ width, pixelWidth }, onEnd) => (
    <TransitionView {...{ passage, width, pixelWidth, onEnd }} />
  ));
}

const gallery: RibbonGallery<EditorState> = {
  kind: "gallery",
  label: t.toThisSlide,
  icon: "transition",
  ...ON_SLIDE,
  inline: ITEMS.length,
  columns: 6,
  itemWidth: 68,
  itemHeight: 40,
  captions: true,
  sections: () => SECTIONS,
  selected: (state) => state.transition,
  async pick(kind, state) {
    if (!isKind(kind)) return;
    await setTransition(kind, selectedSlideIndices(state));
    setStatus(t.set({ name: t[kind]() }));
    await previewTransition(kind, state);
  },
};

const preview: EditorCommand = {
  id: "transitions.preview",
  label: t.preview,
  icon: "play",
  enabled: (state) => canEditSlide(state) && state.transition !== "none",
  whyUnavailable: t.noTransition,
  run: (state) => previewTransition(state.transition, state),
};

const applyToAll: EditorCommand = {
  id: "transitions.applyToAll",
  label: t.toAll,
  icon: "sorter",
  ...ON_SLIDE,
  async run({ current }) {
    await setTransition(await api.getTransition(current), [EVERY_SLIDE]);
    setStatus(t.setForAll());
  },
};

export const TRANSITIONS_TAB: RibbonTab<EditorState> = {
  id: "transitions",
  label: t.transitions,
  groups: [
    { id: "preview", label: t.preview, icon: "play", items: [preview] },
    { id: "kinds", label: t.toThisSlide, icon: "transition", items: [gallery] },
    { id: "apply", label: t.apply, icon: "sorter", items: [applyToAll] },
  ],
};
