import { keysAwaiting, showDialog } from "../../../ui-kit/index.ts";
import type { EditorCommand } from "../../editor/index.ts";
import { isPie } from "../kinds.ts";
import { colorsOfNewSlices, VARIED_SCHEME } from "../point-colors.ts";
import type { ChartData } from "../sample-data.ts";
import { editChart, onChart, readChart, withTarget } from "../selected-chart.ts";
import { t } from "../texts.ts";

export const editChartData: EditorCommand = {
  id: "charts.data",
  label: t.editData,
  icon: "data",
  keys: ["F2"],
  inTextFields: false,
  ...onChart(),
  run: withTarget(async (target) => {
    const [{ DataDialog }, content] = await keysAwaiting(Promise.all([import("./data-dialog.tsx"), readChart(target)]));
    async function apply({ categories, series }: ChartData): Promise<boolean> {
      return editChart(target, {
        categories,
        series,
        ...(isPie(target.kind) &&
          categories.length > content.categories.length && {
            pointColors: await colorsOfNewSlices(content, categories.length),
          }),
      });
    }
    await showDialog((close) => (
      <DataDialog data={content} isScatter={target.kind === "scatter"} apply={apply} close={close} />
    ));
  }),
};

export const switchRowCol: EditorCommand = {
  id: "charts.switchRowCol",
  label: t.switchRowCol,
  icon: "repeat",
  ...onChart((kind) => kind !== "scatter"),
  run: withTarget((target) =>
    editChart(target, { switchRowCol: true, ...(isPie(target.kind) && { colorScheme: VARIED_SCHEME }) }),
  ),
};
