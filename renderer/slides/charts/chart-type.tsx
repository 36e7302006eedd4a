/** The two commands that ask for a kind of chart. */
import type { ChartKind } from "../../../pptx-runtime/contract/index.ts";
import { keysAwaiting, showDialog } from "../../ui-kit/index.ts";
import { insertContent } from "../arrange/index.ts";
import { api, type EditorCommand, editor, holdingKeys, ON_SLIDE, selectWithKeys, setStatus } from "../editor/index.ts";
import { isPie } from "./kinds.ts";
import { VARIED_SCHEME, withoutPointColors } from "./point-colors.ts";
import { sampleChartData } from "./sample-data.ts";
import { editChart, onChart, readChart, withTarget } from "./selected-chart.ts";
import { t } from "./texts.ts";

const SHARE_OF_SLIDE = 0.62;

async function askForKind(current?: ChartKind): Promise<ChartKind | undefined> {
  const { ChartTypeDialog } = await keysAwaiting(import("./type-dialog.tsx"));
  return showDialog<ChartKind | undefined>((close) => (
    <ChartTypeDialog current={current} onConfirm={close} onClose={() => close(undefined)} />
  ));
}

export const insertChart: EditorCommand = {
  id: "charts.insert",
  label: t.chart,
  icon: "chart",
  ...ON_SLIDE,
  async run() {
    const kind = await askForKind();
    if (kind) await holdingKeys(() => addChart(kind));
  },
};

async function addChart(kind: ChartKind): Promise<void> {
  const added = await insertContent(
    ({ wPx, hPx }, isPlaceholder) => {
      const share = isPlaceholder ? 1 : SHARE_OF_SLIDE;
      return { wPx: share * wPx, hPx: share * hPx };
    },
    (slideIndex, frame) => api.addChart({ slideIndex, kind, ...sampleChartData(kind), ...frame }),
  );
  if (!added) return;
  selectWithKeys([added.sourceId]);
  editor.setState({ ribbonTab: "chart" });
  setStatus(t.appStatusChartInserted());
}

export const changeType: EditorCommand = {
  id: "charts.type",
  label: t.ribbonChangeChartType,
  icon: "comboChart",
  ...onChart(),
  run: withTarget(async (target) => {
    const kind = await askForKind(target.kind);
    if (!kind || kind === target.kind) return;
    // A new pie's slices would all keep the colour of their series, and the bars made from a pie that of their slices.
    const recolored = isPie(kind) !== isPie(target.kind) && {
      colorScheme: VARIED_SCHEME,
      ...(!isPie(kind) && { pointColors: withoutPointColors(await readChart(target)) }),
    };
    await editChart(target, { kind, ...recolored });
  }),
};
