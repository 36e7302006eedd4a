import { fileNameOf, formatFileSize, stemOf } from "../../../shared/index.ts";
import { extensionOf, fileIconForName } from "../../rich-content/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";

const KINDS = [
  { kind: "markdown", label: "Markdown", extensions: "md markdown" },
  { kind: "docx", label: "Word", extensions: "doc docx" },
  { kind: "xlsx", label: "Excel", extensions: "xls xlsm xlsx csv" },
  { kind: "pdf", label: "PDF", extensions: "pdf" },
  { kind: "txt", label: "Text", extensions: "txt log" },
  { kind: "html", label: "HTML", extensions: "html htm" },
  { kind: "ppt", label: "PowerPoint", extensions: "ppt pptx pot potx" },
  { kind: "image", label: "Image", extensions: "png jpg jpeg gif svg webp bmp tif tiff ico avif heic heif" },
  { kind: "audio", label: "Audio", extensions: "mp3 aac m4a wav ogg oga flac" },
  {
    kind: "code",
    label: "Code",
    extensions: `ts tsx js jsx mjs cjs json jsonc json5 css scss less sass py pyw rb rs go java kt kts c cpp cc cxx h hpp
      cs php swift sh bash zsh fish ps1 psm1 r lua dart scala clj cljs ex exs zig toml yaml yml ini conf config env xml
      graphql gql prisma dockerfile makefile cmake gradle groovy vim el lisp erl hrl ml mli fs fsi fsx nim cr v tf
      tfvars hcl proto thrift avro sol vue svelte astro mdx rst tex bib nix`,
  },
] as const;

export type FileKind = (typeof KINDS)[number]["kind"] | "other";

const KIND_BY_EXTENSION = new Map(
  KINDS.flatMap(({ kind, extensions }) => extensions.split(/\s+/).map((extension) => [extension, kind] as const)),
);

const SETTINGS_FILE = /^\.[a-z][\w-]*$|\.env\.[a-z]+$/;

function kindOfName(name: string): FileKind | undefined {
  return KIND_BY_EXTENSION.get(extensionOf(name)) ?? (SETTINGS_FILE.test(name) ? "code" : undefined);
}

const t = defineMessages({
  markdown: ["文档", "Document"],
  docx: ["Word 文档", "Word document"],
  xlsx: ["表格", "Workbook"],
  pdf: ["PDF 文档", "PDF document"],
  txt: ["文本", "Text"],
  html: ["网页", "Web page"],
  ppt: ["演示文稿", "Presentation"],
  image: ["图片", "Picture"],
  audio: ["音频", "Audio"],
  code: ["代码", "Code"],
  other: ["文件", "File"],
});

/** The name of the file's kind in everyday words. */
export function fileKindName(path: string): string {
  return t[fileKindOf(path)]();
}

export function fileIconOf(path: string): string {
  return fileKindOf(path) === "image" ? "/icons/files-image.svg" : fileIconForName(path);
}

/** The file's name without its extension, unless the extension alone tells what it is. */
export function fileTitle(name: string): string {
  const kind = fileKindOf(name);
  return kind === "code" || kind === "other" ? name : stemOf(name);
}

/**
 * The kind of a file by its name. "#" is an ordinary character in file names, although it begins the fragment of an
 * address.
 */
export function fileKindOf(path: string): FileKind {
  const name = fileNameOf(path).toLowerCase();
  return kindOfName(name) ?? kindOfName(name.replace(/[?#].*/, "")) ?? "other";
}

export function formatFileKindLabel(path: string, sizeBytes = -1): string {
  const label = KINDS.find(({ kind }) => kind === fileKindOf(path))?.label ?? "File";
  return Number.isFinite(sizeBytes) && sizeBytes >= 0 ? `${label} | ${formatFileSize(sizeBytes)}` : label;
}
