/** Converts the answer of a connector's tool for the model. */
import { basename } from "node:path";
import type { CallToolResult, ContentBlock } from "@modelcontextprotocol/sdk/types.js";
import { getExtension } from "hono/utils/mime";
import { type AgentImage, ATTACHMENT_IMAGE_MAX_BYTES, beginningOf, truncatedAtWords } from "../../ai-core/index.ts";
import { imageType } from "../../machine/index.ts";
import { errorMessage, isOneOf } from "../../shared/index.ts";
import type { ToolResult } from "../office/index.ts";
import type { KeepFile } from "./received-files.ts";
import { shortenedTo } from "./tool-definitions.ts";

const MAX_LENGTH = 24_000;
/** The room for the note below a truncated answer. */
const NOTE_BYTES = 300;
const MAX_IMAGES = 4;

interface Receiver {
  /** The tool's name, for files without one. */
  readonly name: string;
  readonly hideKeys: (text: string) => string;
  readonly keep: KeepFile;
  /** The maximum size of an answer for the model. */
  readonly maxBytes: number;
}

/** Converts an answer. If the tool has refused the call, its message is thrown. */
export async function toolResultOf(
  { content, structuredContent, isError }: CallToolResult,
  { name, hideKeys, keep, maxBytes }: Receiver,
): Promise<ToolResult> {
  const texts: string[] = [];
  const images: AgentImage[] = [];
  for (const block of content) {
    const file = fileIn(block, name);
    const image = file && imageOf(file.bytes);
    const isShown = image !== undefined && images.length < MAX_IMAGES;
    if (isShown) images.push(image);
    texts.push(file ? `${isShown ? "A picture" : "A file"}, ${await kept(file, keep)}` : textOf(block));
  }
  const whole = hideKeys(
    texts.filter(Boolean).join("\n") || (structuredContent ? JSON.stringify(structuredContent) : ""),
  );
  if (isError) throw new Error(shortenedTo(whole, MAX_LENGTH) || "The tool failed without saying why");
  const text = whole.trim();
  const length = Math.min(MAX_LENGTH, beginningOf(text, maxBytes - NOTE_BYTES).length);
  if (text.length <= length) return { output: whole || "(The tool answered nothing.)", images };
  const place = await kept({ name: `${name}.txt`, bytes: Buffer.from(whole) }, keep);
  return { output: `${truncatedAtWords(text, length)}\n(This is cut off. The whole: ${place})`, images };
}

interface ReceivedFile {
  readonly name: string;
  readonly bytes: Buffer;
}

async function kept({ name, bytes }: ReceivedFile, keep: KeepFile): Promise<string> {
  try {
    return `saved as ${await keep(name, bytes)}`;
  } catch (error) {
    return `which could not be saved: ${errorMessage(error)}`;
  }
}

function fileIn(block: ContentBlock, toolName: string): ReceivedFile | undefined {
  if (block.type === "image" || block.type === "audio") return named(toolName, block.data, block.mimeType);
  if (block.type !== "resource" || !("blob" in block.resource)) return undefined;
  const { uri, blob, mimeType } = block.resource;
  return named(nameIn(uri) || toolName, blob, mimeType);
}

function named(name: string, base64: string, mimeType = ""): ReceivedFile {
  const bytes = Buffer.from(base64, "base64");
  const extension = imageType(bytes) ?? getExtension(mimeType) ?? "bin";
  return { name: /\.\w{1,8}$/.test(name) ? name : `${name}.${extension}`, bytes };
}

function nameIn(uri: string): string {
  try {
    return basename(decodeURIComponent(new URL(uri).pathname));
  } catch {
    return "";
  }
}

function textOf(block: ContentBlock): string {
  if (block.type === "text") return block.text;
  if (block.type === "resource_link") return `${block.name}: ${block.uri}`;
  return block.type === "resource" && "text" in block.resource ? block.resource.text : "";
}

/** A picture, whose type is recognised by its content, since providers refuse one with the wrong type. */
function imageOf(bytes: Buffer): AgentImage | undefined {
  const type = imageType(bytes);
  if (!isOneOf(type, ["png", "jpeg", "gif", "webp"]) || bytes.length > ATTACHMENT_IMAGE_MAX_BYTES) return undefined;
  return { base64: bytes.toString("base64"), mime: `image/${type}` };
}
