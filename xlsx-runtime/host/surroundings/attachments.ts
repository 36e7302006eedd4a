/** Files that the person attaches in a view. The page can't read any others. */
import { z } from "zod";
import type { AddedWorkbookAttachments } from "../../../shared/workbook/index.ts";
import type { AttachmentStore } from "../state/options.ts";
import { requireRuntime } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

const pathsSchema = z.array(z.string().min(1).max(1024)).min(1).max(50);

export function attachmentStore(): AttachmentStore {
  return requireRuntime().options.attachments;
}

export async function pickAttachments({ page, window }: SheetsView): Promise<AddedWorkbookAttachments> {
  const { dialogs } = requireRuntime().options.app;
  const paths = await dialogs.showOpenDialog({ title: "添加附件", choose: "files" }, window);
  return paths.length > 0 ? attachmentStore().addPickedPaths(page.id, paths) : { accepted: [], rejected: [] };
}

export function addAttachmentPaths({ page }: SheetsView, given: unknown): Promise<AddedWorkbookAttachments> {
  return attachmentStore().addPickedPaths(page.id, pathsSchema.parse(given));
}
