import type { WorkbookPreview } from "../protocol.ts";
import { buildXlsxPreview } from "../reading/preview.ts";

export async function previewedGrid(bytes: Uint8Array): Promise<WorkbookPreview> {
  const preview = await buildXlsxPreview(bytes, { evaluates: true, title: "" });
  if (preview.mode !== "workbook") throw new Error("The workbook became a document");
  return preview;
}
