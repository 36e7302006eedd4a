/** What a connector's tool answered, as the model gets it. */
import type { CallToolResult, ContentBlock } from "@modelcontextprotocol/sdk/types.js";
import { type AgentImage, ATTACHMENT_IMAGE_MAX_BYTES } from "../../ai-core/index.ts";
import { imageType } from "../../pptx-runtime/host-services/index.ts";
import { isOneOf } from "../../shared/index.ts";
import type { ToolResult } from "../office/index.ts";
import { shortly } from "./tool-definitions.ts";

const MAX_LENGTH = 24_000;
const MAX_IMAGES = 4;

/** A tool's refusal is thrown, in its own words. */
export function toolResultOf(
  { content, structuredContent, isError }: CallToolResult,
  hideKeys: (text: string) => string,
): ToolResult {
  const texts = content.map(textOf).filter(Boolean);
  const whole = hideKeys(texts.join("\n") || (structuredContent ? JSON.stringify(structuredContent) : ""));
  const output =
    whole.length > MAX_LENGTH
      ? `${shortly(whole, MAX_LENGTH)}\n(This is cut off: it has ${whole.length} characters in all. Ask for less at a time.)`
      : whole;
  if (isError) throw new Error(output || "The tool failed without saying why");
  return { output: output || "(The tool answered nothing.)", images: content.flatMap(imageOf).slice(0, MAX_IMAGES) };
}

function textOf(block: ContentBlock): string {
  switch (block.type) {
    case "text":
      return block.text;
    case "resource":
      return "text" in block.resource ? block.resource.text : `(A file that cannot be shown: ${block.resource.uri})`;
    case "resource_link":
      return `${block.name}: ${block.uri}`;
    case "image":
      return imageOf(block).length > 0 ? "" : "(A picture that cannot be shown)";
    default:
      return "(A sound that cannot be played)";
  }
}

/** Its type is taken from its bytes, since providers refuse one that is misnamed. */
function imageOf(block: ContentBlock): AgentImage[] {
  if (block.type !== "image") return [];
  const bytes = Buffer.from(block.data, "base64");
  const type = imageType(bytes);
  if (!isOneOf(type, ["png", "jpeg", "gif", "webp"]) || bytes.length > ATTACHMENT_IMAGE_MAX_BYTES) return [];
  return [{ base64: bytes.toString("base64"), mime: `image/${type}` }];
}
