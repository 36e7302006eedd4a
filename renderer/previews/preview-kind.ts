import { extensionOf } from "../rich-content/index.ts";

const EXTENSIONS = {
  markdown: "md markdown",
  html: "html htm",
  image: "png jpg jpeg gif webp bmp svg avif ico tif tiff",
  audio: "mp3 aac m4a wav ogg oga opus flac",
  video: "mp4 m4v mov webm ogv mkv",
  pdf: "pdf",
  word: "docx docm dotx",
  workbook: "xlsx xlsm xls csv",
  none: `doc dot rtf odt wps xlsb ods et ppt pptx pot potx odp dps ofd epub heic heif psd avi
         zip 7z rar tar gz exe dll msi dmg`,
} as const;

export type PreviewKind = keyof typeof EXTENSIONS | "text";

const KINDS = ["markdown", "html", "image", "audio", "video", "pdf", "word", "workbook", "none"] as const;

/** Files with an unknown extension are treated as text, since texts can have any extension. */
export function previewKindOf(name: string): PreviewKind {
  const extension = extensionOf(name);
  return KINDS.find((kind) => EXTENSIONS[kind].split(/\s+/).includes(extension)) ?? "text";
}

/** The file name for people. Extensions of office files are kept, while that of a report is removed. */
export function readableName(path: string): string {
  return previewKindOf(path) === "markdown" ? path.replace(/\.[^.]*$/, "") : path;
}

/** The number of a page in a deck written as HTML. Undefined for other files. */
export function slidePageNumber(path: string): number | undefined {
  const number = /(?:^|[\\/])pages[\\/]page-(\d+)\.html?$/i.exec(path)?.[1];
  return number ? Number(number) : undefined;
}
