/**
 * Stores a turn of a conversation with checksums, so that a turn is recognised as damaged if a crash has cut it off or
 * the disk has an error. It consists of frames, which are JSON objects after their length: a begin, the messages, and a
 * commit.
 */
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, concatBytes } from "@noble/hashes/utils.js";
import { CodedError, isOneOf, MIB } from "../shared/index.ts";
import type { JsonObject, JsonValue } from "./messages.ts";
import { isJsonObject } from "./providers/foreign-json.ts";
import { redactDurableValue } from "./redaction/durable-values.ts";

const DEFAULT_MAX_FRAME_BYTES = MIB;
const DEFAULT_MAX_TRANSACTION_BYTES = 16 * MIB;
const PREFIX_BYTES = 4;
const ROLES = ["user", "assistant", "failure"] as const;

type FramedTurnErrorCode =
  "TURN_FRAME_INVALID" | "TURN_FRAME_OVERSIZE" | "TURN_FRAME_PARTIAL" | "TURN_CHECKSUM_MISMATCH" | "TURN_SEQUENCE_GAP";

export class FramedTurnError extends CodedError<FramedTurnErrorCode> {
  constructor(code: FramedTurnErrorCode) {
    super(code, code);
  }
}

interface Limits {
  readonly maxFrameBytes?: number;
  readonly maxTransactionBytes?: number;
}

interface TurnMessage<Payload> {
  readonly messageId: string;
  readonly role: (typeof ROLES)[number];
  readonly payload: Payload;
}

export interface Turn<Message = TurnMessage<unknown>> {
  readonly turnId: string;
  /** The sequence number of the last message before this turn. */
  readonly baseSeq: number;
  readonly messages: readonly Message[];
}

interface DecodedTurn extends Turn<TurnMessage<JsonValue | undefined> & { readonly seq: number }> {
  readonly finalSeq: number;
}

interface Frame {
  readonly bytes: Uint8Array;
  readonly fields: JsonObject;
}

/** Encodes a turn. Secrets are removed from the payloads. */
export function encodeFramedTurn({ turnId, baseSeq, messages }: Turn, limits: Limits = {}): Uint8Array {
  const { maxFrameBytes = DEFAULT_MAX_FRAME_BYTES, maxTransactionBytes = DEFAULT_MAX_TRANSACTION_BYTES } = limits;
  const messageIds = messages.map(({ messageId }) => messageId);
  check(validId(turnId) && isInteger(baseSeq) && baseSeq >= 0 && messages.length > 0, "TURN_FRAME_INVALID");
  check(messageIds.every(validId) && new Set(messageIds).size === messages.length, "TURN_FRAME_INVALID");
  const middle = messages.map(({ messageId, role, payload }, index) => {
    check(isOneOf(role, ROLES), "TURN_FRAME_INVALID");
    const seq = baseSeq + index + 1;
    return frameBytes({ type: "TurnMessage", seq, messageId, role, payload: redactDurableValue(payload) });
  });
  const begin = frameBytes({ type: "TurnBegin", version: 1, turnId, baseSeq, messageIds, payloadHash: digest(middle) });
  const finalSeq = baseSeq + messages.length;
  const commit = frameBytes({ type: "TurnCommitted", finalSeq, checksum: digest([begin, ...middle]) });
  const frames = [begin, ...middle, commit];
  const turn = concatBytes(...frames.map(lengthPrefixed));
  const fits = turn.length <= maxTransactionBytes && frames.every(({ length }) => length <= maxFrameBytes);
  check(fits, "TURN_FRAME_OVERSIZE");
  return turn;
}

/** Decodes exactly one turn, without any data before or after it. */
export function decodeFramedTurn(turn: Uint8Array, limits: Limits = {}): DecodedTurn {
  const { maxFrameBytes = DEFAULT_MAX_FRAME_BYTES, maxTransactionBytes = DEFAULT_MAX_TRANSACTION_BYTES } = limits;
  check(turn.length <= maxTransactionBytes, "TURN_FRAME_OVERSIZE");
  const [begin, ...middle] = readFrames(turn, maxFrameBytes);
  const commit = middle.pop();
  check(begin && commit && middle.length > 0, "TURN_FRAME_PARTIAL");

  const { type, version, turnId, baseSeq, messageIds, payloadHash } = begin.fields;
  check(type === "TurnBegin" && version === 1 && commit.fields.type === "TurnCommitted", "TURN_FRAME_INVALID");
  check(validId(turnId) && isInteger(baseSeq) && Array.isArray(messageIds), "TURN_FRAME_INVALID");
  const stored = middle.map(({ bytes }) => bytes);
  check(commit.fields.checksum === digest([begin.bytes, ...stored]), "TURN_CHECKSUM_MISMATCH");
  check(middle.length === messageIds.length, "TURN_FRAME_INVALID");
  check(payloadHash === digest(stored), "TURN_CHECKSUM_MISMATCH");

  const messages = middle.map(({ fields }, index) => {
    const { messageId, role, payload } = fields;
    const seq = baseSeq + index + 1;
    check(fields.type === "TurnMessage" && fields.seq === seq && messageId === messageIds[index], "TURN_SEQUENCE_GAP");
    check(validId(messageId) && isOneOf(role, ROLES), "TURN_SEQUENCE_GAP");
    return { seq, messageId, role, payload };
  });
  const finalSeq = baseSeq + messages.length;
  check(commit.fields.finalSeq === finalSeq, "TURN_SEQUENCE_GAP");
  return { turnId, baseSeq, finalSeq, messages };
}

/** Adds the length as four bytes in big-endian order. */
export function lengthPrefixed(bytes: Uint8Array): Uint8Array {
  const prefix = new Uint8Array(PREFIX_BYTES);
  new DataView(prefix.buffer).setUint32(0, bytes.length);
  return concatBytes(prefix, bytes);
}

function* readFrames(turn: Uint8Array, maxFrameBytes: number): Generator<Frame> {
  const view = new DataView(turn.buffer, turn.byteOffset, turn.length);
  for (let at = 0; at < turn.length; ) {
    const start = at + PREFIX_BYTES;
    check(start <= turn.length, "TURN_FRAME_PARTIAL");
    const length = view.getUint32(at);
    check(length <= maxFrameBytes, "TURN_FRAME_OVERSIZE");
    at = start + length;
    check(at <= turn.length, "TURN_FRAME_PARTIAL");
    const bytes = turn.subarray(start, at);
    const fields = parseFrame(bytes);
    check(isJsonObject(fields), "TURN_FRAME_INVALID");
    yield { bytes, fields };
  }
}

function parseFrame(bytes: Uint8Array): JsonValue | undefined {
  try {
    return JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
  } catch {
    return undefined;
  }
}

function frameBytes(fields: JsonObject): Uint8Array {
  return new TextEncoder().encode(canonicalJson(fields));
}

function canonicalJson(value: JsonValue): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson)}]`;
  if (!isJsonObject(value)) return JSON.stringify(value);
  const members = Object.entries(value).sort(([left], [right]) => (left < right ? -1 : 1));
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`)}}`;
}

function digest(frames: readonly Uint8Array[]): string {
  return bytesToHex(sha256(concatBytes(...frames)));
}

function validId(value: unknown): value is string {
  return typeof value === "string" && value.length >= 1 && value.length <= 256;
}

function isInteger(value: unknown): value is number {
  return Number.isSafeInteger(value);
}

function check(condition: unknown, code: FramedTurnErrorCode): asserts condition {
  if (!condition) throw new FramedTurnError(code);
}
