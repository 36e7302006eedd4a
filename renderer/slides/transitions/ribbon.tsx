import type { TransitionKind } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages, Icon, type IconName, type RibbonGallery, type RibbonTab } from "../../ui-kit/index.ts";
import { startPreview } from "../animations/index.ts";
import { prepareSlides } from "../drawing/index.ts";
import {
  api,
  canEditSlide,
  type EditorCommand,
  type EditorState,
  inOneStep,
  ON_SLIDE,
  selectedSlideIndices,
  setStatus,
} from "../editor/index.ts";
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

// biome-ignore format: in the gallery's order
const ICONS: Readonly<Record<TransitionKind, IconName>> = {
  none: "none", morph: "shapes", fade: "opacity", push: "arrowUp", wipe: "arrowLeft", split: "distributeVertically",
  circle: "ellipse", cover: "panelRight", pull: "panelLeft", dissolve: "grid", zoom: "zoomIn", random: "shuffle",
};
const isKind = (id: string): id is TransitionKind => Object.hasOwn(ICONS, id);
const KINDS = Object.keys(ICONS).filter(isKind);
const SECTIONS = [{ items: KINDS.map((id) => ({ id, label: t[id], preview: <Icon name={ICONS[id]} size={24} /> })) }];

const EVERY_SLIDE = -1;

function setTransition(kind: TransitionKind, slideIndices: readonly number[]): Promise<void> {
  return inOneStep(async () => {
    for (const slideIndex of slideIndices) {
      if (!(await api.setTransition({ slideIndex, kind }))) throw new Error(t.refused());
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
  inline: KINDS.length,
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
