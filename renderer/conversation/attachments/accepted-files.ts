import { UPLOAD_MAX_BYTES } from "../../../shared/conversation/index.ts";
import { extensionOf } from "../../rich-content/index.ts";

const MEDIA = /^(mp[34]|m4[av]|wav|flac|aac|ogg|wma|mov|avi|mkv|webm|wmv|flv)$/;
const EXECUTABLE = /^(exe|msi|dll|com|scr|bat|cmd|app|dmg|pkg|apk|deb|rpm)$/;

interface Formats {
  /** When this is set, only files of these formats are accepted, even if they are media or programs. */
  readonly allowedFormats?: readonly string[];
  readonly excludedFormats?: readonly string[];
}

type Verdict = "accepted" | "rejectedMedia" | "rejectedExecutable" | "rejectedFormat" | "rejectedOversize";

function verdictOn({ name, size }: File, { allowedFormats = [], excludedFormats = [] }: Formats): Verdict {
  const extension = extensionOf(name);
  const isAmong = (formats: readonly string[]) => formats.some((format) => format.toLowerCase() === extension);
  if (allowedFormats.length > 0) {
    if (!isAmong(allowedFormats)) return "rejectedFormat";
  } else if (isAmong(excludedFormats)) return "rejectedFormat";
  else if (MEDIA.test(extension)) return "rejectedMedia";
  else if (EXECUTABLE.test(extension)) return "rejectedExecutable";
  return size > UPLOAD_MAX_BYTES ? "rejectedOversize" : "accepted";
}

export function classifyComposerFiles(files: readonly File[], formats: Formats = {}): Record<Verdict, File[]> {
  const sorted: Record<Verdict, File[]> = {
    accepted: [],
    rejectedMedia: [],
    rejectedExecutable: [],
    rejectedFormat: [],
    rejectedOversize: [],
  };
  for (const file of files) sorted[verdictOn(file, formats)].push(file);
  return sorted;
}
