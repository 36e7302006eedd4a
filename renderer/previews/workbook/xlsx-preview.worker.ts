import type { XlsxPreviewAnswer, XlsxPreviewRequest } from "./protocol.ts";
import { buildXlsxPreview, problemOf } from "./reading/preview.ts";

self.onmessage = async ({ data }: MessageEvent<XlsxPreviewRequest>) => {
  if (data.type === "prepare") {
    // If this fails, the first workbook that needs it loads it again.
    await import("./reading/computing.ts").catch(() => {});
    return;
  }
  const bytes = new Uint8Array(data.bytes);
  const answer = await buildXlsxPreview(bytes, data).then(
    (preview): XlsxPreviewAnswer => ({ type: "preview", preview }),
    (error): XlsxPreviewAnswer => ({ type: "error", problem: problemOf(error, bytes) }),
  );
  self.postMessage(answer);
};
