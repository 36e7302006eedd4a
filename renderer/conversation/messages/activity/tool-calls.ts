/** A tool's call and its result, as one row of a timeline. */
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
  /** It failed, and the agent did better with the same tool later, or is just trying to. Any other one for a wrong name. */
  readonly isMended?: boolean;
}

const PREFERRED_INPUT_KEYS = ["summary", "path", "file_path", "fileName", "query", "url", "title", "name"];
const INPUT_LABEL_LENGTH = 40;
/** A path is long and may lead through folders that people never see. */
const FOLDERS = /^([a-z]:)?[\\/].*[\\/](?=[^\\/]+$)/i;
const NO_SUCH_TOOL = /^Error: No tool named /;
/** It would have replaced what the person has done since the agent last looked. What follows [System] is other news. */
const GAVE_WAY =
  /^Error: (?:(?!\n\[System\]).)*?(the person has (changed|edited|written)|since you last (saw|read|looked))/is;
/** The person said no, or the security settings do. */
const NOT_ALLOWED = /^Error: The person(?: refused this|'s security settings forbid this) for /;
const FAILED_RESULT = /^(\[ERROR\]:|Error:|\[PERMISSION_REJECTED\])/;

export function isNotAllowed({ result }: ToolsEntry): boolean {
  return NOT_ALLOWED.test(result?.detail ?? "");
}

/** Some providers give every call the same id, so a result belongs to the first call that still waits under it. */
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

/** People know the thread's own folders by other names, or not at all. */
const OWN_FOLDER = /^(input|output)\//;

/** The file that an editor's tool works on, where in it, and why. */
export function subjectOf({ document, detail }: Pick<ToolEvent, "document" | "detail"> = {}): string {
  if (!document) return toolInputLabel(detail)?.replace(OWN_FOLDER, "") ?? "";
  const { summary, slideIndex } = parseInput(detail) ?? {};
  const page = typeof slideIndex === "number" ? t.page({ page: slideIndex + 1 }) : undefined;
  const why = isFilled(summary) ? summary : /^\{"summary":"([^"\\]+)"/.exec(detail ?? "")?.[1];
  return [stemOf(document), page, why].filter(Boolean).join(" · ");
}

/** What a call is about, in a few words. A long input arrives cut off, and is then no JSON any more. */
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

/** Indented for reading; empty for a call without input. */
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
