/** The table that the commands act on, and sending edits of it. */
import type { RenderSlide, TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import {
  activeRange,
  afterEarlierEdits,
  type CellRange,
  type EditorState,
  editor,
  editSlide,
  inOneStep,
  ON_SLIDE,
  presentId,
  reportFailure,
  selectedNode,
} from "../editor/index.ts";
import { t } from "./texts.ts";

export function selectedTable(state: EditorState): TableRenderNode | undefined {
  const node = selectedNode(state);
  return node?.type === "table" ? node : undefined;
}

export interface TableTarget {
  readonly table: TableRenderNode;
  /** The active cells, or the whole table if none is active. */
  readonly range: CellRange;
  readonly isWhole: boolean;
}

export function wholeRange({ gridX, gridY }: TableRenderNode): CellRange {
  return { top: 0, left: 0, bottom: gridY.length - 2, right: gridX.length - 2 };
}

/** Tells whether a range holds all cells. Whoever chooses these means the table. */
export function isAllOf({ gridX, gridY }: TableRenderNode, { top, left, bottom, right }: CellRange): boolean {
  return top === 0 && left === 0 && bottom === gridY.length - 2 && right === gridX.length - 2;
}

/** The table that the commands act on. Edits can't reach one on a master or in a group. */
export function targetOf(state: EditorState): TableTarget | undefined {
  const table = selectedTable(state);
  if (!table || state.master || state.enteredGroupId) return undefined;
  const range = activeRange(state, table);
  return { table, range: range ?? wholeRange(table), isWhole: !range };
}

/** The availability of a table command. `obstacle` tells what else may stand in its way. */
export function onTable(obstacle: (target: TableTarget) => string | undefined = () => undefined) {
  function reason(state: EditorState): string | undefined {
    const target = targetOf(state);
    if (target) return obstacle(target);
    return state.master ? ON_SLIDE.whyUnavailable(state) : t.inGroup();
  }
  return {
    enabled: (state: EditorState) => reason(state) === undefined,
    whyUnavailable: (state: EditorState) => reason(state) ?? "",
  };
}

/** Makes the `run` of a command from what it does to the table. */
export function withTarget(act: (target: TableTarget) => unknown) {
  return (state: EditorState) => {
    const target = targetOf(state);
    return target && act(target);
  };
}

export const needsCell = ({ isWhole }: TableTarget) => (isWhole ? t.chooseCell() : undefined);

type Answer = RenderSlide | { readonly slide: RenderSlide; readonly sourceId: string | null } | null;
export type TableEdit = (address: { slideIndex: number; sourceId: string }) => Promise<Answer>;

/**
 * Sends edits one after the other, as one step of the history. Returns the table's id, which an edit may have changed.
 * If an edit is refused, the others aren't sent, and nothing is returned.
 */
export async function editTable(
  table: TableRenderNode,
  edits: readonly TableEdit[],
  refusal: () => string = t.refused,
): Promise<string | undefined> {
  let { sourceId } = table;
  let isRefused = false;
  async function sendAll(slideIndex: number) {
    let last: Answer = null;
    sourceId = presentId(editor.getState().slides[slideIndex], table);
    for (const edit of edits) {
      const answer = await edit({ slideIndex, sourceId });
      isRefused = !answer;
      if (!answer) break;
      if ("slide" in answer) sourceId = answer.sourceId ?? sourceId;
      last = answer;
    }
    return last;
  }
  const asked = editor.getState();
  const work = () => editSlide(sendAll, asked);
  await afterEarlierEdits(edits.length > 1 ? () => inOneStep(work) : work);
  if (isRefused) reportFailure(refusal());
  return isRefused ? undefined : sourceId;
}
