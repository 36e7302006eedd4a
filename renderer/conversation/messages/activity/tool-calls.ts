/** Joins a tool's call and its result into one row of the timeline. */
import type { ToolEvent } from "../../../../shared/conversation/index.ts";
import { isPlainRecord, stemOf } from "../../../../shared/index.ts";
import { t } from "../texts.ts";

export type RunStatus = "streaming" | "done" | "interrupted" | "failed";

export interface ToolsEntry {
  readonly kind: "tools";
  readonly key: string;
  readonly ts: number;
  readonly name: string;
  readonly call?: ToolEvent;
  readonly result?: ToolEvent;
  /**
   * The call failed, but a later call of the same tool succeeded or is still running. After a misspelt tool name, that
   * can be any tool.
   */
  readonly isMended?: boolean;
}

const PREFERRED_INPUT_KEYS = ["summary", "path", "file_path", "fileName", "query", "url", "title", "name"];
const INPUT_LABEL_LENGTH = 40;
/** The folders of an absolute path. They would take much room, and people may never have seen them. */
const FOLDERS = /^([a-z]:)?[\\/].*[\\/](?=[^\\/]+$)/i;
const NO_SUCH_TOOL = /^Error: No tool named /;
/**
 * The call was refused because it would have overwritten the person's latest changes. Text after [System] is about
 * something else.
 */
const GAVE_WAY =
  /^Error: (?:(?!\n\[System\]).)*?(the person has (changed|edited|written)|since you last (saw|read|looked))/is;
/** The person refused the call, or their security settings forbid it. */
const NOT_ALLOWED = /^Error: The person(?: refused this|'s security settings forbid this) for /;
const FAILED_RESULT = /^(\[ERROR\]:|Error:|\[PERMISSION_REJECTED\])/;

export function isNotAllowed({ result }: ToolsEntry): boolean {
  return NOT_ALLOWED.test(result?.detail ?? "");
}

/**
 * Matches each result to the first call with its id that has no result yet, since some providers give all calls the
 * same id.
 */
export function pairToolEvents(events: readonly ToolEvent[]): ToolsEntry[] {
  const entries: ToolsEntry[] = [];
  for (const event of events) {
    const entry = { kind: "tools", key: `to-${event.id}`, ts: event.timestamp, name: event.label } as const;
    if (event.type === "tool_use") {
      entries.push({ ...entry, call: event });
      continue;
    }
    const index = entries.findIndex(({ call, result }) => !result && call?.toolCallId === event.toolCallId);
    const waiting = entries[index];
    if (waiting) entries[index] = { ...waiting, result: event };
    else entries.push({ ...entry, result: event });
  }
  return entries.map((entry, index) => {
    const isMisnamed = NO_SUCH_TOOL.test(entry.result?.detail ?? "");
    const doesBetter = ({ name, result }: ToolsEntry) =>
      (isMisnamed || name === entry.name) && !(result && hasFailed(result));
    return entry.result && hasFailed(entry.result) && entries.slice(index).some(doesBetter)
      ? { ...entry, isMended: true }
      : entry;
  });
}

function hasFailed({ detail = "" }: ToolEvent): boolean {
  return FAILED_RESULT.test(detail);
}

export function toolRowStatus(
  run: RunStatus,
  { result }: ToolsEntry,
): "running" | "done" | "failed" | "stopped" | "gaveWay" {
  if (!result) return run === "streaming" ? "running" : "stopped";
  if (GAVE_WAY.test(result.detail ?? "")) return "gaveWay";
  return hasFailed(result) ? "failed" : "done";
}

/** The thread's own folders, which are left out: people know them by other names, or not at all. */
const OWN_FOLDER = /^(input|output)\//;

/** What an editor's tool works on: the document, the page, and the purpose. */
export function subjectOf({ document, detail }: Pick<ToolEvent, "document" | "detail"> = {}): string {
  if (!document) return toolInputLabel(detail)?.replace(OWN_FOLDER, "") ?? "";
  const { summary, slideIndex } = parseInput(detail) ?? {};
  const page = typeof slideIndex === "number" ? t.page({ page: slideIndex + 1 }) : undefined;
  const why = isFilled(summary) ? summary : /^\{"summary":"([^"\\]+)"/.exec(detail ?? "")?.[1];
  return [stemOf(document), page, why].filter(Boolean).join(" · ");
}

/** A few words that say what a call is about. Long inputs arrive cut off, and can't be parsed as JSON. */
export function toolInputLabel(inputText = ""): string | undefined {
  const input = parseInput(inputText);
  const fieldOf = (key: string) => (input ? input[key] : new RegExp(`"${key}"\\s*:\\s*"([^"]+)"`).exec(inputText)?.[1]);
  const found =
    PREFERRED_INPUT_KEYS.map(fieldOf).find(isFilled) ??
    Object.values(input ?? {}).find((value): value is string => isFilled(value) && value.length <= 80);
  if (!found) return undefined;
  const label = found.replace(FOLDERS, "");
  const letters = [...label];
  return letters.length > INPUT_LABEL_LENGTH ? `${letters.slice(0, INPUT_LABEL_LENGTH).join("")}…` : label;
}

/** A tool's input, indented for reading. Empty for a call without input. */
export function formatToolInput(inputText = ""): string {
  const input = parseInput(inputText);
  if (!input) return inputText;
  return Object.keys(input).length > 0 ? JSON.stringify(input, null, 2) : "";
}

function isFilled(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

function parseInput(text = ""): Record<string, unknown> | undefined {
  try {
    const input: unknown = JSON.parse(text);
    return isPlainRecord(input) ? input : undefined;
  } catch {
    return undefined;
  }
}
