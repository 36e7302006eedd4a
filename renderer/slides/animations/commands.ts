/** A slide's animations are one list, which every change replaces as a whole. */
import { createStore } from "zustand";
import type { AnimationEffect, AnimationInput } from "../../../pptx-runtime/contract/index.ts";
import { paragraphsOf } from "../../../pptx-runtime/paint/index.ts";
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { AsyncMutex } from "../../../shared/index.ts";
import {
  api,
  askSlide,
  currentSlide,
  type EditorState,
  editor,
  isShape,
  placeOf,
  selectedNodes,
  setStatus,
  trackEdit,
  writtenText,
} from "../editor/index.ts";
import { DEFAULT_MOTION_PATH, EFFECTS } from "./playing/effects.ts";
import { t } from "./texts.ts";

/** The animation whose timing the pane shows, by its place in the list. */
export const paneEntry = createStore<{ index: number | null }>(() => ({ index: null }));

const turns = new AsyncMutex();

/**
 * Changes the slide's animations. Each change first reads the list that the one before has left, so that quick changes
 * build on one another.
 */
export function changeAnimations(change: (items: AnimationInput[]) => AnimationInput[]): Promise<void> {
  const slideId = currentSlide(editor.getState())?.slideId;
  const commit = async () => {
    const held = await askSlide(slideId, api.getAnimations);
    const items = held?.map(({ targetName, media, ...item }) => item);
    if (!items || !(await api.setAnimations({ slideIndex: placeOf(slideId), items: change(items) }))) {
      throw new Error(t.refused());
    }
  };
  return trackEdit(turns.run(commit));
}

export async function setAnimation(effect: AnimationEffect | "none", state: EditorState): Promise<void> {
  paneEntry.setState({ index: null });
  const added = effect === "none" ? [] : itemsFor(effect, state);
  await changeAnimations((items) => [
    ...items.filter(({ sourceId }) => !state.selectedIds.includes(sourceId)),
    ...added,
  ]);
  setStatus(effect === "none" ? t.appStatusAnimRemoved() : t.appStatusAnimSet());
}

export async function addAnimation(effect: AnimationEffect, state: EditorState): Promise<void> {
  await changeAnimations((items) => [...items, ...itemsFor(effect, state)]);
  setStatus(t.appStatusAnimAdded());
}

/**
 * Sets whether texts are animated by paragraph. This applies to the next effects, and to those that the selected texts
 * have already.
 */
export async function animateByParagraph(isOn: boolean, state: EditorState): Promise<void> {
  editor.setState({ animByParagraph: isOn });
  const written = new Map(selectedNodes(state).map((node) => [node.sourceId, writtenParagraphs(node)]));
  const concerns = ({ sourceId, paragraph }: AnimationInput) =>
    (written.get(sourceId)?.length ?? 0) > 1 && (paragraph === undefined) === isOn;
  if (!state.animations.some(concerns)) return;
  await changeAnimations((items) =>
    items.flatMap((item, index) => {
      if (!concerns(item)) return [item];
      const { paragraph, ...whole } = item;
      if (isOn) return (written.get(item.sourceId) ?? []).map((at) => ({ ...item, paragraph: at }));
      const before = items[index - 1];
      const isSameEffect = before?.sourceId === item.sourceId && before.effect === item.effect;
      const continues = isSameEffect && (paragraph ?? 0) > (before.paragraph ?? Number.POSITIVE_INFINITY);
      return continues ? [] : [whole];
    }),
  );
  setStatus(t.appStatusAnimSet());
}

/** The places of the paragraphs that hold text. An empty one would cost a click that shows nothing. */
function writtenParagraphs(node: RenderNode): number[] {
  if (!isShape(node) || !node.text) return [];
  const { text } = node;
  return paragraphsOf(text).flatMap((lines, at) => (writtenText({ ...node, text: { ...text, lines } }) ? at : []));
}

function itemsFor(effect: AnimationEffect, state: EditorState): AnimationInput[] {
  return selectedNodes(state).flatMap((node) => {
    const item: AnimationInput = {
      sourceId: node.sourceId,
      effect,
      trigger: "onClick",
      durationMs: EFFECTS[effect].durationMs,
      delayMs: 0,
      ...(effect === "motionPath" && { motionPath: DEFAULT_MOTION_PATH }),
    };
    const paragraphs = state.animByParagraph ? writtenParagraphs(node) : [];
    return paragraphs.length > 1 ? paragraphs.map((paragraph) => ({ ...item, paragraph })) : [item];
  });
}
