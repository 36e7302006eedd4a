/** Splits a reply into its answer, which is always visible, and the work that led to it, which can be folded away. */
import type { ChatMessage, TaskSegment, TextChunk } from "../../../../shared/conversation/index.ts";
import { runStatusOf } from "./summary.ts";
import { pairToolEvents, type ToolsEntry } from "./tool-calls.ts";

interface WordsEntry<Kind> {
  readonly kind: Kind;
  readonly key: string;
  readonly ts: number;
  readonly content: string;
}

export type ActivityEntry = WordsEntry<"thinking"> | ToolsEntry;

export interface ActivityGroup {
  readonly kind: "activity";
  readonly key: string;
  readonly entries: readonly ActivityEntry[];
}

export type TimelineEntry = WordsEntry<"streamText"> | ActivityGroup;

export interface Answer {
  readonly text: string;
  /** Text before this time belongs to the timeline. */
  readonly from: number;
}

const REMARK_MAX_LENGTH = 200;
/** Matches code, surfaces and pictures. A text with any of these is a part of the answer, even if it is short. */
const RICH_CONTENT = /```|<a2ui-json>|!\[/;

export function segmentsOf(message: ChatMessage): readonly TaskSegment[] {
  return message.extra?.taskRuns?.segments ?? [];
}

/**
 * Finds where the answer begins. Short remarks between tool calls are part of the work. Longer text is the answer even
 * when tool calls follow, since models often give their result first and tick off the last task afterwards. When
 * nothing follows the last tool call, the last remark is the answer.
 */
export function answerOf(message: ChatMessage): Answer {
  const lastCallAt = message.toolEvents?.findLast(({ type }) => type === "tool_use")?.timestamp;
  const chunks = segmentsOf(message).flatMap(({ textChunks = [] }) => textChunks);
  if (lastCallAt === undefined || chunks.length === 0) return { text: message.content, from: 0 };
  chunks.sort((one, other) => one.timestamp - other.timestamp);
  const lastRemark = runStatusOf(message) === "done" ? chunks.findLast(({ text }) => text.trim()) : undefined;
  let offset = 0;
  for (const chunk of chunks) {
    const { timestamp, text } = chunk;
    const isAnswer = timestamp > lastCallAt || text.length > REMARK_MAX_LENGTH || RICH_CONTENT.test(text);
    if (isAnswer || chunk === lastRemark)
      return { text: message.content.slice(offset).replace(/^\n+/, ""), from: timestamp };
    offset += text.length;
  }
  return { text: "", from: Number.POSITIVE_INFINITY };
}

/** The entries in order of time. Thinking and tool calls between two remarks form one group. */
export function timelineOf(segment: TaskSegment, answerFrom: number): TimelineEntry[] {
  const entries = [
    ...wordsEntries("thinking", segment.thinkingChunks),
    ...wordsEntries("streamText", segment.textChunks).filter(({ ts }) => ts < answerFrom),
    ...pairToolEvents(segment.toolEvents),
  ].sort((one, other) => one.ts - other.ts);

  const timeline: TimelineEntry[] = [];
  for (const entry of entries) {
    const last = timeline.at(-1);
    if (entry.kind === "streamText") timeline.push(entry);
    else if (last?.kind === "activity") timeline.splice(-1, 1, { ...last, entries: [...last.entries, entry] });
    else timeline.push({ kind: "activity", key: `activity-${entry.key}`, entries: [entry] });
  }
  return timeline;
}

function wordsEntries<Kind extends string>(kind: Kind, chunks: readonly TextChunk[] = []): WordsEntry<Kind>[] {
  return chunks
    .map(({ timestamp, text }) => ({ kind, key: `${kind}-${timestamp}`, ts: timestamp, content: text.trim() }))
    .filter(({ content }) => content !== "");
}
