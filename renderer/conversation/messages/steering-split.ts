/**
 * Moves follow-ups into the reply that they steered. They are stored after the reply, but shown where the agent took
 * them up.
 */
import type { ChatMessage, TaskRuns } from "../../../shared/conversation/index.ts";

const PIECE_MARK = ":before-steering:";

/** The pieces of each reply. They are cached, so that an unchanged reply isn't drawn again. */
const piecesByReply = new WeakMap<ChatMessage, readonly (ChatMessage | string)[]>();

export function splitAtSteeringBoundaries(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  if (!messages.some(({ extra }) => extra?.steeringSegments)) return messages;
  const followUps = new Map(messages.flatMap((one) => (one.extra?.steering ? [[one.id, one] as const] : [])));
  const placed = messages.flatMap((one) => piecesOf(one).flatMap((piece) => followUpOr(piece, followUps) ?? []));
  return [...new Set(placed)];
}

/** The id of the message of which a row shows the whole or a piece. */
export function sourceIdOf({ id }: ChatMessage): string {
  return id.split(PIECE_MARK)[0] ?? id;
}

function followUpOr(piece: ChatMessage | string, followUps: ReadonlyMap<string, ChatMessage>): ChatMessage | undefined {
  return typeof piece === "string" ? followUps.get(piece) : piece;
}

/**
 * Cuts a reply at its follow-ups, whose ids stand between the pieces. The last piece keeps the reply's id and its
 * activity.
 */
function piecesOf(message: ChatMessage): readonly (ChatMessage | string)[] {
  const { id, type, agentId, content, extra } = message;
  if (!extra?.steeringSegments) return [message];
  const known = piecesByReply.get(message);
  if (known) return known;

  const pieces: (ChatMessage | string)[] = [];
  let [start, timestamp] = [0, message.timestamp];
  for (const boundary of extra.steeringSegments.boundaries) {
    const said = content.slice(start, boundary.contentOffset);
    if (said.trim())
      pieces.push({ id: `${id}${PIECE_MARK}${boundary.inputId}`, type, agentId, content: said, timestamp });
    pieces.push(boundary.inputId);
    [start, timestamp] = [boundary.contentOffset, boundary.timestamp];
  }
  const taskRuns = extra.taskRuns && withoutFirstText(extra.taskRuns, start);
  pieces.push({ ...message, content: content.slice(start), timestamp, extra: { ...extra, taskRuns } });
  piecesByReply.set(message, pieces);
  return pieces;
}

function withoutFirstText(runs: TaskRuns, length: number): TaskRuns {
  const chunks = runs.segments.flatMap(({ textChunks = [] }) => textChunks);
  let left = length;
  const rests = new Map<object, string>();
  for (const chunk of chunks.sort((one, other) => one.timestamp - other.timestamp)) {
    rests.set(chunk, chunk.text.slice(left));
    left = Math.max(0, left - chunk.text.length);
  }
  const segments = runs.segments.map((segment) => {
    const textChunks = (segment.textChunks ?? []).map((chunk) => ({ ...chunk, text: rests.get(chunk) ?? "" }));
    return { ...segment, textChunks, text: textChunks.map(({ text }) => text).join("") };
  });
  return { ...runs, segments };
}
