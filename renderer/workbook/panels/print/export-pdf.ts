import { defineMessages } from "../../../ui-kit/index.ts";
import type { ViewCommandContext } from "../../view/index.ts";
import { layOutSheet } from "./lay-out-sheet.ts";

const t = defineMessages({
  preparing: ["正在准备 PDF…", "Preparing the PDF…"],
  done: ["已导出到 {path}", "Exported to {path}"],
});

export async function exportPdf(context: ViewCommandContext): Promise<void> {
  const pages = await layOutSheet(context, t.preparing());
  if (!pages) return;
  const result = await window.workbookHost.exportPdf(pages);
  context.setMessage(result.canceled ? "" : t.done({ path: result.path }));
}
