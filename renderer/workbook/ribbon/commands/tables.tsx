/**
 * Commands for tables and pivot tables. Those for filtering and refreshing a pivot table are only visible while one is
 * selected.
 */
import { defineMessages, type RibbonGroup, type RibbonTab, useCommandState } from "../../../ui-kit/index.ts";
import {
  editPivot,
  openPivotDialog,
  pickPivotFilter,
  refreshAllPivots,
  refreshShownPivots,
} from "../../pivots/index.ts";
import { makePlainRange, openTableDialog } from "../../tables/index.ts";
import { controlFor, defineCommand } from "../command.ts";
import { hasFile, type RibbonState } from "../state.ts";
import styles from "./styles.module.css";

const t = defineMessages({
  tables: ["表格", "Tables"],
  table: ["表格", "Table"],
  tableNote: ["让一块数据带上标题、条纹和名称。", "Gives data headers, stripes and a name."],
  tools: ["工具", "Tools"],
  name: ["表名称", "Table Name"],
  summarize: ["通过数据透视表汇总", "Summarize with PivotTable"],
  toRange: ["转换为区域", "Convert to Range"],
  toRangeNote: ["去掉表格，内容和外观不变。", "The cells keep their content and look."],
  pivot: ["数据透视表", "PivotTable"],
  pivotNote: ["按类别汇总所选的数据。", "Sums up the selected data by categories."],
  needsFile: ["请先打开或保存一个工作簿文件。", "Open or save a workbook file first."],
  layout: ["布局", "Layout"],
  editLayout: ["更改字段", "Change Fields"],
  refreshing: ["数据", "Data"],
  refresh: ["刷新", "Refresh"],
  refreshAll: ["全部刷新", "Refresh All"],
  filter: ["筛选", "Filter"],
  slicer: ["插入切片器", "Insert Slicer"],
  timeline: ["插入日程表", "Insert Timeline"],
});

const onFile = (state: RibbonState) => hasFile(state) && state.activeCell !== "";
const needsFile = { enabled: onFile, whyUnavailable: t.needsFile };

export const refreshAll = defineCommand("pivot-refresh-all", {
  label: t.refreshAll,
  icon: "refresh",
  ...needsFile,
  run: refreshAllPivots,
});

const newPivot = defineCommand("pivot-open", {
  label: t.pivot,
  description: t.pivotNote,
  icon: "pivotTable",
  ...needsFile,
  run: openPivotDialog,
});

export const TABLES_GROUP: RibbonGroup<RibbonState> = {
  id: "tables",
  label: t.tables,
  icon: "table",
  items: [
    newPivot,
    defineCommand("table-open", {
      label: t.table,
      description: t.tableNote,
      icon: "table",
      keys: ["Mod+T"],
      ...needsFile,
      run: openTableDialog,
    }),
  ],
};

/** The field for the table's name, which formulas refer to. */
function TableName() {
  const name = useCommandState((state: RibbonState) => state.table);
  return (
    <p className={styles.tableName}>
      {t.name()} <output>{name}</output>
    </p>
  );
}

export const TABLE_TAB: RibbonTab<RibbonState> = {
  id: "table",
  label: t.table,
  when: (state) => state.table !== "",
  groups: [
    {
      id: "table-tools",
      label: t.tools,
      icon: "table",
      items: [
        { kind: "custom", component: TableName },
        controlFor(newPivot, { label: t.summarize, icon: "pivotTable" }),
        defineCommand("table-to-range", {
          label: t.toRange,
          description: t.toRangeNote,
          icon: "grid",
          run: makePlainRange,
        }),
      ],
    },
  ],
};

export const PIVOT_TAB: RibbonTab<RibbonState> = {
  id: "pivot",
  label: t.pivot,
  when: (state) => state.inPivot,
  groups: [
    {
      id: "pivot-layout",
      label: t.layout,
      icon: "pivotTable",
      items: [defineCommand("pivot-edit", { label: t.editLayout, icon: "pivotTable", run: editPivot })],
    },
    {
      id: "pivot-refresh",
      label: t.refreshing,
      icon: "refresh",
      items: [
        defineCommand("pivot-refresh", { label: t.refresh, icon: "refresh", run: refreshShownPivots }),
        refreshAll,
      ],
    },
    {
      id: "pivot-filter",
      label: t.filter,
      icon: "slicer",
      items: [
        defineCommand("slicer-open", { label: t.slicer, icon: "slicer", run: pickPivotFilter("slicer") }),
        defineCommand("timeline-open", { label: t.timeline, icon: "timeline", run: pickPivotFilter("timeline") }),
      ],
    },
  ],
};
