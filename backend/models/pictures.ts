/** Pictures on their way to a model, which may not be able to see any. */
import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";
import {
  type AgentImage,
  type AgentMessage,
  type AgentTransport,
  ATTACHMENT_IMAGE_MAX_BYTES,
  classifyAttachmentName,
} from "../../ai-core/index.ts";
import { imageType } from "../../pptx-runtime/host-services/index.ts";
import { isOneOf, MIB } from "../../shared/index.ts";

/** Providers limit how many one request may hold. */
const MAX_PICTURES = 20;
const REFUSED_AS_SENT = /HTTP (400|404|413|415|422)\b/;

export const PICTURE_DROPPED = "(A picture stood here. Read it again if you need to see it.)";
const PICTURE_REFUSED =
  "(A picture stood here, which you cannot be shown. Say so if it matters, and do not guess at it.)";

export function isPictureName(path: string): boolean {
  return classifyAttachmentName(basename(path)).kind === "image";
}

/** Its type is taken from its bytes, since providers refuse one that is misnamed. */
export async function readPicture(path: string): Promise<AgentImage> {
  if ((await stat(path)).size > ATTACHMENT_IMAGE_MAX_BYTES) {
    throw new Error(`A picture of more than ${ATTACHMENT_IMAGE_MAX_BYTES / MIB} MiB cannot be shown`);
  }
  const bytes = await readFile(path);
  const type = imageType(bytes);
  if (!isOneOf(type, ["png", "jpeg", "gif", "webp"])) throw new Error("This is no PNG, JPEG, GIF or WebP picture");
  return { base64: bytes.toString("base64"), mime: `image/${type}` };
}

/** The newest `count` stay, and the note stands for the others. */
export function keepingPictures(messages: readonly AgentMessage[], count: number, note: string): AgentMessage[] {
  let room = count;
  const fits = (images: readonly AgentImage[] = []) => {
    room -= images.length;
    return images.length === 0 || room >= 0;
  };
  const thinned = (message: AgentMessage): AgentMessage => {
    if (message.role === "assistant") return message;
    if (message.role === "user")
      return fits(message.images) ? message : { role: "user", text: `${message.text}\n${note}` };
    const results = message.results.toReversed().map((result) => {
      const { images, ...bare } = result;
      return fits(images) ? result : { ...bare, output: `${bare.output}\n${note}` };
    });
    return { role: "tool", results: results.reverse() };
  };
  return messages.toReversed().map(thinned).reverse();
}

/** Nothing says beforehand whether a model sees. A refused request with pictures is made again without, as are all later ones. */
export function sparingPictures(transport: AgentTransport): AgentTransport {
  let isBlind = false;
  const stream: AgentTransport["stream"] = (request, callbacks) => {
    const messages = isBlind
      ? keepingPictures(request.messages, 0, PICTURE_REFUSED)
      : keepingPictures(request.messages, MAX_PICTURES, PICTURE_DROPPED);
    const onError = (error: string) => {
      if (!REFUSED_AS_SENT.test(error) || !messages.some(holdsPictures)) return callbacks.onError(error);
      isBlind = true;
      current = stream(request, callbacks);
    };
    let current = transport.stream({ ...request, messages }, { ...callbacks, onError });
    return { cancel: () => current.cancel() };
  };
  return { stream };
}

function holdsPictures(message: AgentMessage): boolean {
  const holders = message.role === "tool" ? message.results : message.role === "user" ? [message] : [];
  return holders.some(({ images }) => images?.length);
}
