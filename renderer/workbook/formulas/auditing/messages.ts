import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  noFormula: ["所选单元格中没有公式", "The selected cell has no formula"],
  noPrecedents: ["这个公式没有引用任何单元格", "This formula uses no cells"],
  precedentsElsewhere: ["还有 {count} 处引用在其他工作表中", "{count} more references lead to other sheets"],
  noDependents: ["没有公式引用所选单元格", "No formula uses the selected cell"],
  dependentsElsewhere: [
    "其他工作表中还有 {count} 个公式引用这个单元格",
    "{count} more formulas on other sheets use this cell",
  ],
});
