/**
 * Reads and writes a conversation's file. Each turn is preceded by its length. Reading ends at the first turn that is
 * incomplete or out of order.
 */
import { randomUUID } from "node:crypto";
import { appendFile, open, readFile } from "node:fs/promises";
import { dirname } from "node:path";
import { z } from "zod";
import { asObject, decodeFramedTurn, encodeFramedTurn, lengthPrefixed } from "../../../../ai-core/index.ts";
import {
  makePrivateFolder,
  PRIVATE_FILE_MODE,
  truncateDurably,
  unlessMissing,
  withOpenFile,
  writeBytesAtomically,
} from "../../../../machine/index.ts";
import type { StoredChatMessage } from "../../../../pptx-runtime/contract/index.ts";
import { orElse, parsedJson } from "../../../../shared/index.ts";
import { isIdentifier, messageContent } from "./stored-message.ts";

const PREFIX_BYTES = 4;

const olderLine = z.looseObject({
  seq: z.int().min(0),
  messageId: z.string().refine(isIdentifier),
  role: z.enum(["user", "assistant"]),
  text: z.string(),
  ts: z.string(),
});

export interface Chat {
  readonly path: string;
  readonly messages: readonly StoredChatMessage[];
  /** Whether the file has the format of earlier builds, with one message per line. */
  readonly isOlderForm: boolean;
  /** The unreadable bytes after the last complete turn, and their offset. */
  readonly damage?: { readonly at: number; readonly bytes: Uint8Array };
}

export type NewMessage = Omit<StoredChatMessage, "seq">;

/** Reads a conversation. Throws if the file can't be read: if it were treated as empty, it would be overwritten. */
export async function readChat(path: string): Promise<Chat> {
  const file = (await unlessMissing(readFile(path))) ?? Buffer.alloc(0);
  if (file.toString("latin1", 0, 1) === "{") return { path, messages: readLines(file.toString()), isOlderForm: true };
  const messages: StoredChatMessage[] = [];
  for (let at = 0; at < file.length; ) {
    const turn = orElse(() => readTurn(file.subarray(at), messages.length), undefined);
    if (!turn) return { path, messages, isOlderForm: false, damage: { at, bytes: file.subarray(at) } };
    messages.push(...turn.messages);
    at += turn.length;
  }
  return { path, messages, isOlderForm: false };
}

/** Appends a turn. Unreadable bytes are first moved to another file, since nothing after them could be read. */
export async function appendTurn({ path, messages, damage }: Chat, turn: readonly NewMessage[]): Promise<void> {
  const record = turnRecord(turn, messages.length);
  await makePrivateFolder(dirname(path));
  if (damage) {
    await appendFile(`${path}.damaged`, damage.bytes, { mode: PRIVATE_FILE_MODE });
    await truncateDurably(path, damage.at);
  }
  await withOpenFile(open(path, "a", PRIVATE_FILE_MODE), async (file) => {
    await file.appendFile(record);
    await file.sync();
  });
}

/** Converts a file of an earlier build, with messages numbered from 1. */
export function convertOlderForm({ path, messages }: Chat): Promise<void> {
  return writeBytesAtomically(path, Buffer.concat(messages.map((message, index) => turnRecord([message], index))));
}

function turnRecord(turn: readonly NewMessage[], baseSeq: number): Uint8Array {
  const messages = turn.map(({ messageId, role, ts, ...content }) => ({
    messageId,
    role,
    payload: { ts, ...messageContent(content) },
  }));
  return lengthPrefixed(encodeFramedTurn({ turnId: `turn:${randomUUID()}`, baseSeq, messages }));
}

/** Parses the next turn. Throws if it is invalid or out of order. */
function readTurn(rest: Buffer, lastSeq: number) {
  const length = PREFIX_BYTES + rest.readUInt32BE(0);
  const turn = decodeFramedTurn(rest.subarray(PREFIX_BYTES, length));
  if (length > rest.length || turn.baseSeq !== lastSeq) throw new Error("The turn is out of place");
  const messages = turn.messages.map(({ seq, messageId, role, payload }): StoredChatMessage => {
    const { ts, text } = asObject(payload);
    if (typeof ts !== "string" || typeof text !== "string") throw new Error("The message has no text or no time");
    return { seq, messageId, ts, role: role === "user" ? role : "assistant", ...messageContent(asObject(payload)) };
  });
  return { length, messages };
}

function readLines(text: string): StoredChatMessage[] {
  return text
    .split("\n")
    .flatMap((line) => olderLine.safeParse(parsedJson(line)).data ?? [])
    .map(({ seq, messageId, role, ts, ...content }) => ({ seq, messageId, ts, role, ...messageContent(content) }))
    .sort((left, right) => left.seq - right.seq);
}
