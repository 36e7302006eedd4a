import type { WorkbookPreview } from "../protocol.ts";
import { buildXlsxPreview } from "../reading/preview.ts";

/** Returns the preview of a workbook that is shown as a grid. */
export async function previewedGrid(bytes: Uint8Array): Promise<WorkbookPreview> {
  const preview = await buildXlsxPreview(bytes, { evaluates: true, title: "" });
  if (preview.mode !== "workbook") throw new Error("The workbook became a document");
  return preview;
}
