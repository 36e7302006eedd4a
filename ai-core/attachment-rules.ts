/** Determines which files can be attached to an instruction, how they are used, and their maximum sizes. */
import { MIB } from "../shared/index.ts";

export const ATTACHMENT_MAX_BYTES = 50 * MIB;
export const ATTACHMENT_IMAGE_MAX_BYTES = 5 * MIB;

const IMAGE_MIMES = new Map([
  ["png", "image/png"],
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
  ["gif", "image/gif"],
  ["webp", "image/webp"],
]);

// biome-ignore format: a list of names
const TEXT_EXTENSIONS = [
  "txt", "md", "markdown", "csv", "tsv", "json", "yaml", "yml", "xml", "html", "htm", "log", "js", "ts", "tsx", "jsx",
  "py", "java", "c", "h", "cpp", "go", "rs", "rb", "sh", "sql", "css",
];

const OFFICE_PARSERS = {
  doc: "doc",
  docx: "docx",
  ppt: "ppt",
  pptx: "pptx",
  xlsx: "xlsx",
  xlsm: "xlsx",
  xls: "legacy-xls",
  pdf: "pdf",
} as const;

type TextParser = "plain-text" | (typeof OFFICE_PARSERS)[keyof typeof OFFICE_PARSERS];

const TEXT_PARSERS = new Map<string, TextParser>([
  ...TEXT_EXTENSIONS.map((extension) => [extension, "plain-text"] as const),
  ...Object.entries(OFFICE_PARSERS),
]);

/** The format of an attachment. The extension is in lower case, without the dot. */
export type AttachmentFormat = { readonly extension: string } & (
  | { readonly kind: "image"; readonly parser: "image"; readonly mime: string }
  | { readonly kind: "text"; readonly parser: TextParser }
  | { readonly kind: "unsupported"; readonly parser: "unsupported" | "invalid-name" }
);

export function classifyAttachmentName(name: string): AttachmentFormat {
  if (name === "" || /[\\/]/.test(name)) return { extension: "", kind: "unsupported", parser: "invalid-name" };
  const dot = name.lastIndexOf(".");
  const extension = dot > 0 ? name.slice(dot + 1).toLowerCase() : "";
  const mime = IMAGE_MIMES.get(extension);
  if (mime) return { extension, kind: "image", parser: "image", mime };
  const parser = TEXT_PARSERS.get(extension);
  return parser ? { extension, kind: "text", parser } : { extension, kind: "unsupported", parser: "unsupported" };
}

/** The reason why a size isn't allowed. Undefined if it is. */
export function validateAttachmentSize(kind: AttachmentFormat["kind"], size: number) {
  if (!Number.isSafeInteger(size) || size < 0) return "ATTACHMENT_SIZE_INVALID";
  if (size > ATTACHMENT_MAX_BYTES) return "ATTACHMENT_TOO_LARGE";
  return kind === "image" && size > ATTACHMENT_IMAGE_MAX_BYTES ? "ATTACHMENT_IMAGE_TOO_LARGE" : undefined;
}
