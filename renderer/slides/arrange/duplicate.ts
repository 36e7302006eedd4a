import { api, type EditorCommand, editSlide, FIT_WIDTH } from "../editor/index.ts";
import { ON_TOP_LEVEL } from "./availability.ts";
import { t } from "./messages.ts";

const OFFSET_PX = 12;

/** The copies become the selection. */
export async function duplicateElements(ids: readonly string[], dxPx: number, dyPx: number): Promise<void> {
  await editSlide(
    (slideIndex) => api.duplicateElements({ slideIndex, sourceIds: [...ids], dxPx, dyPx, ...FIT_WIDTH }),
    undefined,
    (copies) => copies.sourceIds,
  );
}

export const duplicateSelection: EditorCommand = {
  id: "arrange.duplicate",
  label: t.duplicate,
  icon: "duplicate",
  keys: ["Mod+D"],
  inTextFields: false,
  ...ON_TOP_LEVEL,
  run: ({ selectedIds }) => duplicateElements(selectedIds, OFFSET_PX, OFFSET_PX),
};
