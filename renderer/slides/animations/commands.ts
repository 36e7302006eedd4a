/** A slide's animations are one list, which every change replaces as a whole. */
import { createStore } from "zustand";
import type { AnimationEffect, AnimationInput } from "../../../pptx-runtime/contract/index.ts";
import { paragraphsOf } from "../../../pptx-runtime/paint/index.ts";
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { AsyncMutex } from "../../../shared/index.ts";
import { api, type EditorState, editor, isShape, selectedNodes, setStatus, trackEdit } from "../editor/index.ts";
import { t } from "./messages.ts";
import { DEFAULT_MOTION_PATH, EFFECTS } from "./playing/effects.ts";

/** The place in the list of the entry that the pane shows the timing of. */
export const paneEntry = createStore<{ index: number | null }>(() => ({ index: null }));

const turns = new AsyncMutex();

/** Each change reads the list in its turn, so that quick changes build on one another. */
export function changeAnimations(change: (items: AnimationInput[]) => AnimationInput[]): Promise<void> {
  const slideIndex = editor.getState().current;
  const commit = async () => {
    const items = (await api.getAnimations(slideIndex)).map(({ targetName, ...item }) => item);
    if (!(await api.setAnimations({ slideIndex, items: change(items) }))) throw new Error(t.refused());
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

/** The effects that the selected texts have already change with it, and so do the next ones. */
export async function animateByParagraph(isOn: boolean, state: EditorState): Promise<void> {
  editor.setState({ animByParagraph: isOn });
  const counts = new Map(selectedNodes(state).map((node) => [node.sourceId, paragraphCount(node)]));
  const concerns = ({ sourceId, paragraph }: AnimationInput) =>
    (counts.get(sourceId) ?? 0) > 1 && (paragraph === undefined) === isOn;
  if (!state.animations.some(concerns)) return;
  await changeAnimations((items) =>
    items.flatMap((item, index) => {
      if (!concerns(item)) return [item];
      const { paragraph, ...whole } = item;
      if (isOn) return Array.from({ length: counts.get(item.sourceId) ?? 1 }, (_, at) => ({ ...item, paragraph: at }));
      const before = items[index - 1];
      const continues = before?.sourceId === item.sourceId && before.effect === item.effect && paragraph !== 0;
      return continues ? [] : [whole];
    }),
  );
  setStatus(t.appStatusAnimSet());
}

function paragraphCount(node: RenderNode): number {
  return isShape(node) && node.text ? paragraphsOf(node.text).length : 0;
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
    const count = state.animByParagraph ? paragraphCount(node) : 0;
    return count > 1 ? Array.from({ length: count }, (_, paragraph) => ({ ...item, paragraph })) : [item];
  });
}
