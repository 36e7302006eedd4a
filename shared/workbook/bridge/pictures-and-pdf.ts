/** Pictures that a view reads or captures, files that the person attaches, and exports as PDF. */
import { z } from "zod";
import { filledText, integer, nonEmpty, uuid } from "../values.ts";

export const workbookMediaRequestSchema = z.strictObject({ sessionId: uuid, visualId: nonEmpty });
export type WorkbookMediaRequest = z.infer<typeof workbookMediaRequestSchema>;

export const workbookMediaResultSchema = z.strictObject({
  mediaType: z.string().startsWith("image/"),
  base64: z.base64().min(1),
});
export type WorkbookMediaResult = z.infer<typeof workbookMediaResultSchema>;

const inches = (min: number, max: number) => z.number().min(min).max(max);
const paperSide = z.number().positive().max(100);
const margin = inches(0, 3);

export const MAX_PRINTED_HTML = 20_000_000;

/** Lengths are in inches. */
export const workbookExportPdfRequestSchema = z.strictObject({
  fileName: filledText(255),
  /** The print layout, as rendered by the page. */
  html: filledText(MAX_PRINTED_HTML),
  landscape: z.boolean(),
  pageSize: z.union([
    z.enum(["A3", "A4", "A5", "Legal", "Letter", "Tabloid"]),
    z.strictObject({ width: paperSide, height: paperSide }),
  ]),
  margins: z.strictObject({ top: margin, bottom: margin, left: margin, right: margin }),
  scale: z.number().min(0.1).max(2),
});
export type WorkbookExportPdfRequest = z.infer<typeof workbookExportPdfRequestSchema>;

export const workbookExportPdfResultSchema = z.discriminatedUnion("canceled", [
  z.strictObject({ canceled: z.literal(true) }),
  z.strictObject({ canceled: z.literal(false), path: nonEmpty }),
]);
export type WorkbookExportPdfResult = z.infer<typeof workbookExportPdfResultSchema>;

/** The base64 text of a picture of about 20 MB. */
const pictureBase64 = filledText(28_000_000);

export const localImageRequestSchema = z.strictObject({ path: filledText(1024) });
export type LocalImageRequest = z.infer<typeof localImageRequestSchema>;

export const localImageResultSchema = z.strictObject({
  mediaType: z.enum(["image/png", "image/jpeg", "image/gif"]),
  base64: pictureBase64,
});
export type LocalImageResult = z.infer<typeof localImageResultSchema>;

export const screenSourcesResultSchema = z.strictObject({
  status: z.enum(["ok", "denied"]),
  sources: z.array(
    z.strictObject({ id: nonEmpty, name: z.string(), kind: z.enum(["screen", "window"]), thumbnail: z.string() }),
  ),
});
export type ScreenSourcesResult = z.infer<typeof screenSourcesResultSchema>;

export const screenCaptureRequestSchema = z.strictObject({ id: filledText(256) });
export type ScreenCaptureRequest = z.infer<typeof screenCaptureRequestSchema>;

export const screenCaptureResultSchema = z.strictObject({
  mediaType: z.literal("image/png"),
  base64: pictureBase64,
  width: integer(1),
  height: integer(1),
});
export type ScreenCaptureResult = z.infer<typeof screenCaptureResultSchema>;

/** The result of attaching files. Only accepted files may be read by their paths. */
export interface AddedWorkbookAttachments {
  readonly accepted: readonly { path: string; name: string; ext: string; sizeBytes: number }[];
  readonly rejected: readonly string[];
}

type OrFailure<Fields> = ({ readonly ok: true } & Fields) | { readonly ok: false; readonly error: string };

export type WorkbookAttachmentText = OrFailure<{ name: string; totalChars: number; offset: number; text: string }>;
export type WorkbookAttachmentImage = OrFailure<{ base64: string; mime: string }>;
