/** The chart that the commands act on, and sending edits of it. */
import type { ChartKind, SlidesArg, SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import type { ChartRenderNode, ChartStyleInfo } from "../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../shared/index.ts";
import { confirm } from "../../ui-kit/index.ts";
import {
  afterEarlierEdits,
  api,
  currentSlide,
  type EditorState,
  editor,
  editSlide,
  ON_SLIDE,
  presentId,
  reportFailure,
  selectedNode,
  settle,
} from "../editor/index.ts";
import { t } from "./texts.ts";

export type ChartChanges = Omit<SlidesArg<"editChart">, "slideIndex" | "sourceId" | "inPlace">;
export type ChartContent = NonNullable<SlidesResult<"getChartData">>;

export interface ChartTarget extends ChartStyleInfo {
  readonly kind: ChartKind;
  /** The id of the chart's slide, since slides may be added or moved while a dialog is open. */
  readonly slideId: string | undefined;
  readonly node: ChartRenderNode;
}

export function selectedChart(state: EditorState): ChartRenderNode | undefined {
  const node = selectedNode(state);
  return node?.type === "chart" ? node : undefined;
}

/** The chart that the commands act on. Edits can't reach one on a master or in a group. */
export function targetOf(state: EditorState): ChartTarget | undefined {
  const chart = selectedChart(state);
  const info = chart?.styleInfo;
  if (!info || info.kind === "unknown" || state.master || state.enteredGroupId) return undefined;
  return { ...info, kind: info.kind, slideId: currentSlide(state)?.slideId, node: chart };
}

/** The availability of a command for charts of the kinds that it `suits`. */
export function onChart(suits: (kind: ChartKind) => boolean = () => true) {
  return {
    enabled(state: EditorState) {
      const target = targetOf(state);
      return target !== undefined && suits(target.kind);
    },
    whyUnavailable(state: EditorState) {
      if (state.master) return ON_SLIDE.whyUnavailable(state);
      if (state.enteredGroupId) return t.inGroup();
      return targetOf(state) ? t.notForKind() : t.unknownKind();
    },
  };
}

/** Converts a function that changes a chart to the `run` of a command. */
export function withTarget(act: (target: ChartTarget) => unknown) {
  return (state: EditorState) => {
    const target = targetOf(state);
    return target && act(target);
  };
}

function addressOf({ slideId, node }: ChartTarget) {
  const { slides } = editor.getState();
  const slideIndex = slides.findIndex((slide) => slide.slideId === slideId);
  if (slideIndex < 0) throw new Error(t.refused());
  return { slideIndex, sourceId: presentId(slides[slideIndex], node) };
}

export async function readChart(target: ChartTarget): Promise<ChartContent> {
  await settle();
  const { slideIndex, sourceId } = addressOf(target);
  const content = await api.getChartData(slideIndex, sourceId);
  if (!content) throw new Error(t.refused());
  return content;
}

/**
 * Edits a chart. New data leaves its look as it is, and a new slice gets a colour. Other edits write the chart anew. A
 * chart from another program then loses some of its formatting, so the person is asked first.
 */
export async function editChart(target: ChartTarget, changes: ChartChanges): Promise<boolean> {
  const send = (inPlace?: true) =>
    afterEarlierEdits(() => {
      const address = addressOf(target);
      const { pointColors, ...data } = changes;
      const sent = inPlace && changes.categories ? data : changes;
      return editSlide(() => api.editChart(compact({ ...address, ...sent, inPlace })), address.slideIndex);
    });
  if (!target.node.appCreated) {
    if (await send(true)) return true;
    const question = { title: t.rebuildTitle(), message: t.rebuildMessage(), confirmLabel: t.rebuild() };
    if (!(await confirm(question))) return false;
  }
  const edited = await send();
  if (!edited) reportFailure(t.refused());
  return edited !== null;
}
