/** Finds the files in the input of a tool, which may be incomplete or invalid JSON. */
import { isRecord, parsedJson } from "../../../shared/index.ts";

const KEYS = ["file_path", "path", "target_file", "filePath"];
const PAGE_FILE = /page-\d+\.pptx\.html/i;

const isFilled = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";

function quotedValue(input: string, key: string, quote: '"' | "'"): string | undefined {
  const match = new RegExp(String.raw`${quote}${key}${quote}\s*:\s*${quote}((?:[^${quote}\\]|\\.)+)${quote}`).exec(
    input,
  );
  return match?.[1]?.replace(new RegExp(String.raw`\\([${quote}\\])`, "g"), "$1");
}

function pageFiles(input: string, separators: RegExp): string[] {
  return input.split(separators).flatMap((run) => {
    const match = PAGE_FILE.exec(run);
    return match ? run.slice(0, match.index + match[0].length) : [];
  });
}

function parsedValue(input: string): string | undefined {
  const parsed = parsedJson(input);
  const holders = isRecord(parsed) ? [parsed, parsed.toolInput].filter(isRecord) : [];
  return holders.flatMap((holder) => KEYS.map((key) => holder[key])).find(isFilled);
}

export function extractToolFilePath(input = ""): { file_path: string } | undefined {
  const path =
    KEYS.map((key) => quotedValue(input, key, '"')).find(isFilled) ??
    quotedValue(input, "file_path", "'") ??
    parsedValue(input) ??
    pageFiles(input, /[\s"']/)[0];
  return path ? { file_path: path } : undefined;
}

export function extractToolFilePaths(input = ""): string[] {
  const parsed = parsedJson(input);
  const listed: unknown[] = isRecord(parsed) ? [parsed.paths, parsed.changes].filter(Array.isArray).flat() : [];
  const paths = listed.map((entry) => (isRecord(entry) ? entry.path : entry)).filter(isFilled);
  return [...paths.map((path) => path.trim()), ...pageFiles(input, /[\s"',\]]/)];
}
