import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["自定义排序", "Custom Sort"],
  sortBy: ["主要关键字", "Sort by"],
  thenBy: ["次要关键字", "Then by"],
  order: ["次序", "Order"],
  ascending: ["升序", "Ascending"],
  descending: ["降序", "Descending"],
  addKey: ["添加条件", "Add Level"],
  removeKey: ["删除条件", "Delete Level"],
  hasHeaders: ["数据包含标题", "My data has headers"],
  columnNamed: ["{col} 列", "Column {col}"],
});
