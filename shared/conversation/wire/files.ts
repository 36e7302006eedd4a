/** Uploads, and the files of project folders. Pages can't reach any other files. */
import { z } from "zod";
import { MIB } from "../../index.ts";

export const UPLOAD_PREFIX = "/uploads/";
export const UPLOAD_MAX_BYTES = 100 * MIB;
export const ATTACHMENTS_MAX_COUNT = 20;
export const FILE_BATCH_MAX_LENGTH = 200;

/** An attachment, which becomes a content block of its message. */
export const AttachmentSchema = z.object({
  /** "image" only for formats that every browser and every model supports. */
  type: z.enum(["image", "file"]),
  /** A path below `UPLOAD_PREFIX`. It can be loaded with the session's cookie alone, also in ranges. */
  url: z.string(),
  fileName: z.string(),
  mimeType: z.string(),
  fileSize: z.int(),
});
export type Attachment = z.infer<typeof AttachmentSchema>;

/** Only the address of an attachment is used. Everything else is read from the upload itself. */
export const AttachmentListSchema = z.array(AttachmentSchema.pick({ url: true })).max(ATTACHMENTS_MAX_COUNT);

export const PathSchema = z
  .string()
  .min(1)
  .max(8192)
  .refine((path) => !path.includes("\0"));

/** A relative path starts at `projectPath`. If that is given, files of other projects can't be reached. */
export const LocalFileSchema = z.object({ path: PathSchema, projectPath: PathSchema.optional() });
export type LocalFile = z.infer<typeof LocalFileSchema>;

/** The types of files that can be opened. A list of the types that some system would run could never be complete. */
const DOCUMENT_EXTENSIONS = new Set(
  `txt log md markdown rtf csv tsv json yaml yml toml ini conf css sql lrc srt vtt html htm pdf ofd epub
   doc docx dot dotx odt wps xls xlsx xlsm ods et ppt pptx pot potx odp dps
   png jpg jpeg gif svg webp bmp tif tiff ico avif heic heif
   mp3 aac m4a wav ogg oga opus flac mp4 m4v mov webm ogv mkv avi zip 7z rar`.split(/\s+/),
);

/** Tells whether `openLocal` opens files with this name. Pages offer it only for these. */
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
      /**
       * The file doesn't open by itself, because the agent hasn't delivered it itself, or the person has just closed
       * it.
       */
      isQuiet: z.boolean().optional(),
    })
    .optional(),
});
export type Delivery = z.infer<typeof DeliverySchema>;
