/** Uploads, and the files of project folders. Nothing else on the disk can be reached by a page. */
import { z } from "zod";
import { MIB } from "../../index.ts";

export const UPLOAD_PREFIX = "/uploads/";
export const UPLOAD_MAX_BYTES = 100 * MIB;
export const ATTACHMENTS_MAX_COUNT = 20;
export const FILE_BATCH_MAX_LENGTH = 200;

/** It is a content block of the message that it is sent with. */
export const AttachmentSchema = z.object({
  /** "image" for the formats that every browser shows and every model sees. */
  type: z.enum(["image", "file"]),
  /** Under `UPLOAD_PREFIX`. The session's cookie is enough to load it, also in ranges. */
  url: z.string(),
  fileName: z.string(),
  mimeType: z.string(),
  fileSize: z.int(),
});
export type Attachment = z.infer<typeof AttachmentSchema>;

/** Of what an upload answered, only the address is believed. */
export const AttachmentListSchema = z.array(AttachmentSchema.pick({ url: true })).max(ATTACHMENTS_MAX_COUNT);

export const PathSchema = z
  .string()
  .min(1)
  .max(8192)
  .refine((path) => !path.includes("\0"));

/** A relative path starts from `projectPath`. With it, no file of another project is reached. */
export const LocalFileSchema = z.object({ path: PathSchema, projectPath: PathSchema.optional() });
export type LocalFile = z.infer<typeof LocalFileSchema>;

/** Named one by one: no list of what some system would run is ever complete. */
const DOCUMENT_EXTENSIONS = new Set(
  `txt log md markdown rtf csv tsv json yaml yml toml ini conf css sql lrc srt vtt html htm pdf ofd epub
   doc docx dot dotx odt wps xls xlsx xlsm ods et ppt pptx pot potx odp dps
   png jpg jpeg gif svg webp bmp tif tiff ico avif heic heif
   mp3 aac m4a wav ogg oga opus flac mp4 m4v mov webm ogv mkv avi zip 7z rar`.split(/\s+/),
);

/** Whether `openLocal` hands a file of this name to the system's program. Pages offer it for no other. */
export function isOpenableDocument(path: string): boolean {
  return DOCUMENT_EXTENSIONS.has(/[^\\/]\.(\w+)$/.exec(path)?.[1]?.toLowerCase() ?? "");
}

export const LocalFilesSchema = z.object({
  paths: z.array(PathSchema).max(FILE_BATCH_MAX_LENGTH),
  projectPath: PathSchema.optional(),
});

export const ProjectEntrySchema = z.object({ name: z.string(), path: z.string(), isDirectory: z.boolean() });
export type ProjectEntry = z.infer<typeof ProjectEntrySchema>;

/** Files that an agent hands over, by their absolute paths. */
export const DeliverySchema = z.object({
  paths: z.array(z.string()),
  metadata: z
    .object({
      pptxArtifactRole: z.enum(["generated", "modified"]).optional(),
      pptxOpenMode: z.literal("editor").optional(),
      /** The agent has not handed them over itself, or the person has just closed it: none opens by itself. */
      isQuiet: z.boolean().optional(),
    })
    .optional(),
});
export type Delivery = z.infer<typeof DeliverySchema>;
