import {
  api,
  type EditorCommand,
  type EditorState,
  editor,
  editSlide,
  holdingKeys,
  isShape,
  selectedNode,
  selectedNodes,
  selectWithKeys,
  setStatus,
  shownSlide,
} from "../editor/index.ts";
import { ON_TOP_LEVEL } from "./availability.ts";
import { t } from "./texts.ts";

async function groupSelection(state: EditorState): Promise<void> {
  // The selection is in the order of the clicks, but the group has to keep the stacking order.
  const nodes = shownSlide(state)?.nodes ?? [];
  const sourceIds = nodes.flatMap(({ sourceId }) => (state.selectedIds.includes(sourceId) ? sourceId : []));
  const grouped = await editSlide(
    (slideIndex) => api.groupElements({ slideIndex, sourceIds }),
    editor.getState().current,
    ({ groupId }) => {
      selectWithKeys([groupId]);
    },
  );
  if (grouped) setStatus(t.appStatusGrouped());
}

export const group: EditorCommand = {
  id: "arrange.group",
  label: t.group,
  icon: "group",
  keys: ["Mod+G"],
  enabled: (state) =>
    ON_TOP_LEVEL.enabled(state) &&
    state.selectedIds.length > 1 &&
    selectedNodes(state).every((node) => isShape(node) || node.type === "picture"),
  whyUnavailable: t.selectGroupable,
  run: (state) => holdingKeys(() => groupSelection(state)),
};

function isDiagram(state: EditorState): boolean {
  const node = selectedNode(state);
  return node?.type === "group" && node.diagram === true;
}

async function ungroupSelection(state: EditorState): Promise<void> {
  const node = selectedNode(state);
  if (node?.type !== "group") return;
  const slide = await editSlide((slideIndex) => api.ungroupElement({ slideIndex, sourceId: node.sourceId }));
  if (!slide) return;
  const members = new Set(node.children.flatMap(({ sourceId, durableId }) => [sourceId, durableId ?? sourceId]));
  const freed = slide.nodes.filter(
    ({ decoration, sourceId, durableId }) => !decoration && members.has(durableId ?? sourceId),
  );
  selectWithKeys(freed.map(({ sourceId }) => sourceId));
  setStatus(t.appStatusUngrouped());
}

export const ungroup: EditorCommand = {
  id: "arrange.ungroup",
  label: t.ungroup,
  icon: "ungroup",
  keys: ["Mod+Shift+G"],
  enabled: (state) => ON_TOP_LEVEL.enabled(state) && selectedNode(state)?.type === "group" && !isDiagram(state),
  whyUnavailable: (state) => (isDiagram(state) ? t.diagramStays() : t.selectGroup()),
  run: (state) => holdingKeys(() => ungroupSelection(state)),
};
