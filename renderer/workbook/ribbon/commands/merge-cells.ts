import { confirm, defineMessages } from "../../../ui-kit/index.ts";
import { keepTyping } from "../../grid/index.ts";
import type { GridTarget } from "../../view/index.ts";

const t = defineMessages({
  title: ["合并单元格", "Merge Cells"],
  losesCells: ["合并后只保留左上角单元格的内容，其余内容会被删除。", "Only the upper-left cell's content is kept."],
});

/** True when the cells are merged. Of each merged area only the first content stays, so people are asked before. */
export async function mergeCells({ workbook, sheet, api }: GridTarget, kind: "all" | "horizontal"): Promise<boolean> {
  await keepTyping(workbook);
  const areas = sheet.getSelection()?.getActiveRangeList() ?? [];
  const losesCells = areas.some((area) => {
    const rows = area.getRawValues();
    const isFilled = (value: unknown) => value !== null && value !== undefined && value !== "";
    return (kind === "all" ? [rows.flat()] : rows).some((cells) => cells.filter(isFilled).length > 1);
  });
  if (losesCells && !(await confirm({ title: t.title(), message: t.losesCells() }))) return false;
  return api.executeCommand(`sheet.command.add-worksheet-merge-${kind}`);
}
