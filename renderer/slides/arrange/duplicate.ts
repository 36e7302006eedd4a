import {
  api,
  type EditorCommand,
  editor,
  editSlide,
  FIT_WIDTH,
  holdingKeys,
  type Point,
  selectWithKeys,
  settle,
  shownSlide,
} from "../editor/index.ts";
import { ON_TOP_LEVEL } from "./availability.ts";
import { framesOf } from "./reframe.ts";
import { t } from "./texts.ts";

const OFFSET_PX = 12;

/** The latest copies for as long as they stay selected, and the place of the elements that they were made of. */
let last: { readonly ids: readonly string[]; readonly from: Point } | undefined;
/** The duplication in progress, since clicks may come faster than copies are made. */
let underWay: { readonly asked: readonly string[]; readonly copies: Promise<readonly string[]> } | undefined;

function cornerOf(ids: readonly string[]): Point {
  const frames = [...framesOf(shownSlide(editor.getState()), ids).values()];
  return { x: Math.min(...frames.map(({ x }) => x)), y: Math.min(...frames.map(({ y }) => y)) };
}

/** Duplicates elements, and selects the copies. */
export async function duplicateElements(
  ids: readonly string[],
  dxPx: number,
  dyPx: number,
): Promise<readonly string[]> {
  const from = cornerOf(ids);
  const answer = await editSlide(
    (slideIndex) => api.duplicateElements({ slideIndex, sourceIds: [...ids], dxPx, dyPx, ...FIT_WIDTH }),
    editor.getState().current,
    (copies) => {
      selectWithKeys(copies.sourceIds);
    },
  );
  const copies = answer?.sourceIds ?? [];
  const made = { ids: copies, from };
  last = made;
  const stop = editor.subscribe(({ selectedIds }) => {
    if (isSame(selectedIds, copies)) return;
    stop();
    if (last === made) last = undefined;
  });
  return copies;
}

const isSame = (ids: readonly string[], others: readonly string[]) =>
  ids.length === others.length && ids.every((id) => others.includes(id));

/**
 * Duplicates elements at the next place in a row. A copy of a copy lies as far from it as that does from its original,
 * even if that has been moved.
 */
async function duplicateOnwards(ids: readonly string[]): Promise<readonly string[]> {
  // The duplication before this one has made no copies.
  if (ids.length === 0) return ids;
  if (!last || !isSame(ids, last.ids)) return duplicateElements(ids, OFFSET_PX, OFFSET_PX);
  const { x, y } = cornerOf(ids);
  // While a later edit is on its way, the copies may not be drawn yet.
  if (!Number.isFinite(x)) return duplicateElements(ids, OFFSET_PX, OFFSET_PX);
  return duplicateElements(ids, x - last.from.x, y - last.from.y);
}

export const duplicateSelection: EditorCommand = {
  id: "arrange.duplicate",
  label: t.duplicate,
  icon: "duplicate",
  keys: ["Mod+D"],
  inTextFields: "formatted",
  ...ON_TOP_LEVEL,
  run: ({ selectedIds }) =>
    holdingKeys(async () => {
      const earlier = underWay?.asked === selectedIds ? underWay.copies : settle().then(() => selectedIds);
      const turn = { asked: selectedIds, copies: earlier.then(duplicateOnwards) };
      underWay = turn;
      try {
        await turn.copies;
      } finally {
        if (underWay === turn) underWay = undefined;
      }
    }),
};
