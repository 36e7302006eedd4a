import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  cellIsLocked: ["工作表受保护，锁定的单元格不能更改", "The sheet is protected, so its locked cells can't be changed"],
  sheetIsProtected: ["工作表受保护，不能进行这项更改", "The sheet is protected, so this can't be changed"],
  objectsAreProtected: [
    "工作表受保护，图表、图片和形状不能更改",
    "The sheet is protected, so its charts, pictures and shapes can't be changed",
  ],
  pivotIsKept: [
    "数据透视表中的单元格不能直接更改。请更改数据源后刷新，编辑它的布局，或用切片器筛选",
    "Cells of a PivotTable can't be changed directly. Change its source and refresh, edit its layout, or filter it with a slicer",
  ],
  pivotIsWhole: [
    "这项更改会拆散数据透视表，不能进行。行和列可以插在数据透视表的外面",
    "This would break a PivotTable up, so it can't be done. Rows and columns can come outside it",
  ],
  pivotKeepsOrder: [
    "数据透视表不能直接排序。请复制它，用“粘贴数值”放到别处，再在那里排序",
    "A PivotTable can't be sorted. Copy it, use Paste Values somewhere else, and sort the copy",
  ],
  arrayIsWhole: [
    "这些单元格由一个数组公式一起填写，不能只更改其中一部分",
    "One array formula fills these cells together, so a part of them can't be changed",
  ],
  whatIfIsWhole: [
    "这项更改会拆散模拟运算表，不能进行。表首的数值和公式可以更改，整个表可以一起移动或清除",
    "This would break a what-if table up, so it can't be done. The values and formulas at its heads can be changed, and all of it can be moved or cleared together",
  ],
  tableHasSingleCells: [
    "表格中的单元格不能合并。请选择表格以外的单元格",
    "Cells of a table can't be merged. Select cells outside it",
  ],
  noCells: [
    "这张工作表只有图表，没有单元格。请在其他工作表中输入",
    "This sheet is a chart and has no cells. Use another sheet for that",
  ],
  structureIsProtected: [
    "工作簿结构受保护，不能添加、删除、重命名或移动工作表",
    "The workbook's structure is protected, so sheets can't be added, deleted, renamed or moved",
  ],
});
