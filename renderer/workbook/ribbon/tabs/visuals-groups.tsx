/** The controls for charts, pictures and shapes: groups of the insert tab, and the tab of a selected chart. */
import type { IconName, RibbonGroup, RibbonTab } from "../../../ui-kit/index.ts";
import type { ChartKind } from "../../drawings/index.ts";
import { CHART_NAMES, SHAPE_GALLERY, ShapeGalleryIcon, shapeTexts, ribbonTexts as t } from "../../visuals/index.ts";
import { hasFile, sendCommand, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";

type Group = RibbonGroup<RibbonState>;

const onFile = { enabled: hasFile, whyUnavailable: t.needsFile } as const;

const ILLUSTRATIONS_GROUP: Group = {
  id: "illustrations",
  label: t.illustrations,
  icon: "image",
  items: [
    sends("picture-insert", { label: t.picture, icon: "image", description: t.pictureHint, ...onFile }),
    {
      kind: "gallery",
      label: t.shapes,
      icon: "shapes",
      ...onFile,
      columns: 10,
      itemWidth: 28,
      itemHeight: 28,
      sections: () =>
        SHAPE_GALLERY.map(({ groupKey, shapes }) => ({
          title: shapeTexts[groupKey],
          items: shapes.map(({ prst, labelKey }) => ({
            id: prst,
            label: shapeTexts[labelKey],
            preview: <ShapeGalleryIcon prst={prst} />,
          })),
        })),
      pick: (prst) => sendCommand(`shape-insert:${prst}`),
    },
    {
      kind: "stack",
      items: [
        sends("icons-open", { label: t.icons, icon: "icons", ...onFile }),
        sends("screenshot-open", { label: t.screenshot, icon: "camera", ...onFile }),
      ],
    },
  ],
};

const chart = (kind: ChartKind, icon: IconName) => sends(`chart-insert:${kind}`, { label: CHART_NAMES[kind], icon });

const CHARTS_GROUP: Group = {
  id: "charts",
  label: t.charts,
  icon: "chart",
  items: [
    sends("recommended-charts-open", { label: t.recommended, icon: "magic", ...onFile }),
    { kind: "stack", items: [chart("column", "chart"), chart("line", "lineChart"), chart("pie", "pieChart")] },
    { kind: "stack", items: [chart("bar", "barChart"), chart("area", "areaChart"), chart("scatter", "scatterChart")] },
    {
      kind: "menu",
      label: t.more,
      icon: "comboChart",
      items: [chart("doughnut", "pieChart"), chart("radar", "radarChart"), chart("combo", "comboChart")],
    },
  ],
};

const SPARKLINES_GROUP: Group = {
  id: "sparklines",
  label: t.sparklines,
  icon: "lineChart",
  items: [
    {
      kind: "stack",
      items: [
        sends("sparkline-open:line", { label: t.sparkLine, icon: "lineChart", ...onFile }),
        sends("sparkline-open:column", { label: t.sparkColumn, icon: "chart", ...onFile }),
        sends("sparkline-open:stacked", { label: t.sparkStacked, icon: "barChart", ...onFile }),
      ],
    },
  ],
};

const TEXT_GROUP: Group = {
  id: "text",
  label: t.text,
  icon: "textBox",
  items: [
    sends("text-box-insert", { label: t.textBox, icon: "textBox", ...onFile }),
    sends("equation-open", { label: t.equation, icon: "equation", ...onFile }),
  ],
};

/** In the order of the insert tab. */
export const VISUAL_GROUPS: readonly Group[] = [ILLUSTRATIONS_GROUP, CHARTS_GROUP, SPARKLINES_GROUP, TEXT_GROUP];

const chartOf = (state: RibbonState) => state.selectedVisual?.chart;
const TYPES = ["column", "bar", "line", "area", "pie", "doughnut"] as const;
const LEGENDS = ["none", "right", "bottom", "top", "left"] as const;
const LABELS = ["none", "value", "percent"] as const;

export const CHART_TAB: RibbonTab<RibbonState> = {
  id: "chart",
  label: t.chartTab,
  when: (state) => chartOf(state) !== undefined,
  groups: [
    {
      id: "chart-data",
      label: t.data,
      icon: "data",
      items: [
        sends("chart-select-data", { label: t.selectData, icon: "data" }),
        {
          kind: "menu",
          label: t.changeType,
          icon: "chart",
          items: TYPES.map((kind) => sends(`chart-type:${kind}`, { label: CHART_NAMES[kind] })),
        },
      ],
    },
    {
      id: "chart-elements",
      label: t.elements,
      icon: "layers",
      items: [
        sends("chart-element-title", { label: t.title, icon: "heading" }),
        {
          kind: "menu",
          label: t.axisTitles,
          icon: "ruler",
          items: [
            sends("chart-element-axis-cat", { label: t.categoryAxis }),
            sends("chart-element-axis-val", { label: t.valueAxis }),
          ],
        },
        {
          kind: "menu",
          label: t.legend,
          icon: "list",
          items: LEGENDS.map((side) =>
            sends(`chart-legend:${side}`, {
              label: t[side],
              checked: (state) => (chartOf(state)?.legend ?? "none") === side,
            }),
          ),
        },
        {
          kind: "menu",
          label: t.labels,
          icon: "tag",
          items: LABELS.map((kind) =>
            sends(`chart-labels:${kind}`, {
              label: t[kind],
              checked: (state) => (chartOf(state)?.dataLabels ?? "none") === kind,
            }),
          ),
        },
        sends("chart-gridlines", {
          label: t.gridlines,
          icon: "grid",
          checked: (state) => chartOf(state)?.gridlines ?? true,
        }),
      ],
    },
    {
      id: "chart-format",
      label: t.format,
      icon: "settings",
      items: [
        sends("chart-format-pane", { label: t.formatChart, icon: "settings" }),
        sends("visual-delete", { label: t.delete, icon: "delete", danger: true }),
      ],
    },
  ],
};
