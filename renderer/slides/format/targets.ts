/** The elements that a change of format goes to, and sending it to all of them as one step of the history. */
import type {
  PictureRenderNode,
  RenderNode,
  RenderSlide,
  ShapeRenderNode,
} from "../../../pptx-runtime/render/portable.ts";
import { AsyncMutex, compact } from "../../../shared/index.ts";
import {
  api,
  type EditorState,
  editor,
  editSlide,
  FIT_WIDTH,
  findNode,
  groupIdOf,
  inOneStep,
  isShape,
  knownId,
  pathTo,
  placeOf,
  selectedNodes,
  setStatus,
  shownSlide,
  trackEdit,
} from "../editor/index.ts";
import { t } from "./texts.ts";

export type Formattable = ShapeRenderNode | PictureRenderNode;
export type Accepts<Node extends RenderNode> = (node: RenderNode) => node is Node;

export const isPicture = (node: RenderNode | undefined): node is PictureRenderNode => node?.type === "picture";
export const isFormattable = (node: RenderNode): node is Formattable => isShape(node) || isPicture(node);
export const isFillable = (node: RenderNode): node is ShapeRenderNode => isShape(node) && !node.line;
export const hasText = (node: RenderNode): node is ShapeRenderNode => isShape(node) && node.text !== undefined;

/**
 * The selected elements that edits can reach: also the members of a group, but of none within another, and of none on a
 * master.
 */
function reachable(state: EditorState): readonly RenderNode[] {
  const nodes = selectedNodes(state);
  const { enteredGroupId, master } = state;
  if (master) return enteredGroupId ? [] : nodes;
  if (enteredGroupId) return pathTo(shownSlide(state), enteredGroupId).length > 1 ? [] : nodes;
  return nodes.flatMap((node) => (node.type === "group" ? node.children : [node]));
}

/** The selected elements that `accepts` takes. A group stands for its members. */
export function targetsOf<Node extends RenderNode>(state: EditorState, accepts: Accepts<Node>): Node[] {
  return reachable(state).filter(accepts);
}

export function availableFor(accepts: Accepts<RenderNode>, { inMaster = false } = {}) {
  return {
    enabled: (state: EditorState) => (inMaster || !state.master) && targetsOf(state, accepts).length > 0,
    whyUnavailable(state: EditorState) {
      if (state.master && (!inMaster || state.enteredGroupId)) return t.notInMaster();
      return state.enteredGroupId && reachable(state).length === 0 ? t.nested() : t.selectShape();
    },
  };
}

export interface Address {
  readonly slideIndex: number;
  readonly sourceId: string;
  readonly groupId?: string;
}

/** Only one change is made at a time, since each one depends on the result of the previous one. */
const turns = new AsyncMutex();

/** Sends a change to the elements that were selected in `asked`, since the selection may have moved on by now. */
export function editTargets<Node extends RenderNode>(
  accepts: Accepts<Node>,
  send: (address: Address, node: Node) => Promise<RenderSlide | null>,
  asked = editor.getState(),
): Promise<void> {
  const targets = targetsOf(asked, accepts);
  const slideId = shownSlide(asked)?.slideId;
  if (reachable(asked).some((node) => node.type === "group") && !asked.master) setStatus(t.nested());

  async function sendAll(slide: RenderSlide | undefined) {
    let answer: RenderSlide | null = null;
    for (const target of targets) {
      const sourceId = await knownId(target.sourceId);
      if (!sourceId) continue;
      const node = findNode(slide, sourceId) ?? target;
      const address = { slideIndex: place(), sourceId, ...compact({ groupId: groupIdOf(slide, sourceId) }) };
      if (accepts(node)) answer = (await send(address, node)) ?? answer;
    }
    return answer;
  }

  const place = () => (asked.master ? editor.getState().current : placeOf(slideId));

  async function edit() {
    const now = editor.getState();
    const isGone = now.documentKey !== asked.documentKey || now.master?.index !== asked.master?.index || place() < 0;
    if (isGone) return;
    const work = () => editSlide((index) => sendAll(shownSlide({ ...editor.getState(), current: index })), place());
    // Edits of a master can't be part of a batch.
    await (targets.length > 1 && !now.master ? inOneStep(work) : work());
  }
  return trackEdit(turns.run(edit));
}

/**
 * Sends an edit that a placeholder refuses for as long as its layout gives it its place. The placeholder then gets the
 * same place as its own, and the edit is sent again. Both are undone together.
 */
export function withOwnPlace<Node extends RenderNode>(
  send: (address: Address, node: Node) => Promise<RenderSlide | null>,
) {
  return async (address: Address, node: Node): Promise<RenderSlide | null> => {
    const slideId = editor.getState().slides[address.slideIndex]?.slideId;
    const present = () => ({ ...address, slideIndex: placeOf(slideId) });
    const isInherited = isShape(node) && node.placeholder !== undefined && !address.groupId;
    const answer = await send(address, node);
    if (answer || !isInherited || editor.getState().master) return answer;
    const { x, y, w, h, rotationDeg } = node.box;
    return inOneStep(async () => {
      const place = { xPx: x, yPx: y, wPx: w, hPx: h, rotationDeg, ...FIT_WIDTH };
      return (await api.editTransform({ ...present(), ...place })) && send(present(), node);
    });
  };
}
