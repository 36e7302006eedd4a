import type { MenuEntry, RibbonTab } from "../../ui-kit/index.ts";
import { ARRANGE_GROUP } from "../arrange/index.ts";
import type { EditorState } from "../editor/index.ts";
import { SIZE_GROUP } from "../format/index.ts";
import { changeType } from "./chart-type.tsx";
import { COLORS_GROUP } from "./colors.tsx";
import { editChartData, switchRowCol } from "./data/commands.tsx";
import { ELEMENTS_GROUP } from "./elements.tsx";
import { selectedChart } from "./selected-chart.ts";
import { t } from "./texts.ts";

export const CHART_TAB: RibbonTab<EditorState> = {
  id: "chart",
  label: t.chart,
  when: (state) => selectedChart(state) !== undefined,
  groups: [
    { id: "type", label: t.type, icon: "comboChart", items: [changeType] },
    { id: "data", label: t.data, icon: "data", items: [editChartData, switchRowCol] },
    ELEMENTS_GROUP,
    COLORS_GROUP,
    ARRANGE_GROUP,
    SIZE_GROUP,
  ],
};

export const CHART_ENTRIES: readonly MenuEntry<EditorState>[] = [editChartData, changeType].map((command) => ({
  ...command,
  hidden: (state) => !selectedChart(state),
}));
