/**
 * Reads the requests to a scripted model. All protocols are converted to the same form, so that a test works for each
 * of them.
 */
import type { IncomingHttpHeaders, IncomingMessage } from "node:http";
import {
  type AgentImage,
  asObject,
  asObjects,
  asText,
  type JsonObject,
  type JsonValue,
  type ProtocolName,
} from "../index.ts";

interface Content {
  readonly model: string;
  readonly system: string;
  /** The names of the offered tools. */
  readonly tools: string[];
  /** The following lists cover the whole conversation. The oldest entry comes first. */
  readonly userTexts: string[];
  readonly assistantTexts: string[];
  readonly toolOutputs: string[];
  readonly images: AgentImage[];
}

export interface ReceivedRequest extends Content {
  readonly protocol: ProtocolName;
  /** The path and query of the request. */
  readonly url: string;
  readonly headers: IncomingHttpHeaders;
  readonly apiKey: string;
  readonly body: JsonObject;
  /** Whether the answer has ended or the client has disconnected. */
  closed: boolean;
}

/** The formats of requests. OpenAI has two. */
export type Wire = ProtocolName | "responses";

export function wireOf(path: string): Wire | undefined {
  if (path.endsWith("/chat/completions")) return "openai";
  if (path.endsWith("/v1/responses")) return "responses";
  if (path.endsWith("/v1/messages")) return "anthropic";
  return path.includes(":streamGenerateContent") ? "gemini" : undefined;
}

export function readRequest(wire: Wire, request: IncomingMessage, body: JsonObject): ReceivedRequest {
  const { headers, url: path = "" } = request;
  const apiKey = headers["x-api-key"] ?? headers["x-goog-api-key"] ?? headers.authorization?.replace("Bearer ", "");
  const url = `${headers.host}${path}`;
  return {
    protocol: wire === "responses" ? "openai" : wire,
    url,
    headers,
    apiKey: String(apiKey ?? ""),
    body,
    closed: false,
    ...READERS[wire](body, path),
  };
}

const blocks = (content: JsonValue | undefined) =>
  typeof content === "string" ? [{ text: content }] : asObjects(content);
const texts = (parts: JsonObject[]) => parts.flatMap(({ text }) => asText(text) || []);
const names = (tools: JsonObject[]) => tools.map(({ name }) => asText(name));
const fields = (parts: JsonObject[], name: string) =>
  parts.flatMap((part) => (part[name] ? [asObject(part[name])] : []));

function partsBy(role: string, messages: JsonValue | undefined): JsonObject[] {
  return asObjects(messages).flatMap((message) =>
    message.role === role ? blocks(message.content ?? message.parts) : [],
  );
}

function imageAt(url: JsonValue | undefined): AgentImage {
  const [mime = "", base64 = ""] = asText(url).slice("data:".length).split(";base64,");
  return { base64, mime };
}

const READERS: Record<Wire, (body: JsonObject, path: string) => Content> = {
  openai: ({ model, messages, tools }) => ({
    model: asText(model),
    system: texts(partsBy("system", messages)).join(""),
    tools: names(fields(asObjects(tools), "function")),
    userTexts: texts(partsBy("user", messages)),
    assistantTexts: texts(partsBy("assistant", messages)),
    toolOutputs: texts(partsBy("tool", messages)),
    images: fields(partsBy("user", messages), "image_url").map(({ url }) => imageAt(url)),
  }),

  responses: ({ model, instructions, input, tools }) => ({
    model: asText(model),
    system: asText(instructions),
    tools: names(asObjects(tools)),
    userTexts: texts(partsBy("user", input)),
    assistantTexts: texts(partsBy("assistant", input)),
    toolOutputs: asObjects(input).flatMap(({ output }) => asText(output) || []),
    images: partsBy("user", input).flatMap(({ image_url }) => (image_url ? [imageAt(image_url)] : [])),
  }),

  anthropic({ model, system, messages, tools }) {
    const said = partsBy("user", messages);
    const returned = said.flatMap(({ content }) => blocks(content));
    return {
      model: asText(model),
      system: asText(system),
      tools: names(asObjects(tools)),
      userTexts: texts(said),
      assistantTexts: texts(partsBy("assistant", messages)),
      toolOutputs: texts(returned),
      images: fields(
        said.flatMap((block) => [block, ...blocks(block.content)]),
        "source",
      ).map(({ data, media_type }) => ({ base64: asText(data), mime: asText(media_type) })),
    };
  },

  gemini({ systemInstruction, contents, tools }, path) {
    const said = partsBy("user", contents);
    return {
      model: decodeURIComponent(/models\/([^:]*)/.exec(path)?.[1] ?? ""),
      system: texts(asObjects(asObject(systemInstruction).parts)).join(""),
      tools: names(asObjects(tools).flatMap(({ functionDeclarations }) => asObjects(functionDeclarations))),
      userTexts: texts(said),
      assistantTexts: texts(partsBy("model", contents)),
      toolOutputs: fields(fields(said, "functionResponse"), "response").map(({ result, error }) =>
        asText(result ?? error),
      ),
      images: fields(
        said.flatMap((part) => [part, ...asObjects(asObject(part.functionResponse).parts)]),
        "inline_data",
      ).map(({ data, mime_type }) => ({
        base64: asText(data),
        mime: asText(mime_type),
      })),
    };
  },
};
