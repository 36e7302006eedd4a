/** Reduces the pictures in a request for models that can't process them. */
import type { AgentImage, AgentMessage } from "../messages.ts";
import { modelFailureIn } from "./failures.ts";
import type { ModelError } from "./model-error.ts";

export const PICTURE_DROPPED = "(A picture stood here. Read it again if you need to see it.)";
export const PICTURE_REFUSED =
  "(A picture stood here, which you cannot be shown. Say so if it matters, and do not guess at it.)";

/**
 * Status codes of refusals after which a request is repeated without pictures. There is no other way to find out
 * whether a model supports them.
 */
const REFUSED_WITH_PICTURES = [400, 404, 413, 415, 422];
/** Matches refusals that are about pictures. Some providers say that the content has to be a text. */
const ABOUT_PICTURES =
  /image|picture|vision|\bvlm\b|multi-?modal|content.{0,60}\b(string|text)\b|single .?text.? element|图/i;
const WORDLESS = /HTTP \d+$/;
const SEES_NONE =
  /unknown variant .?image_url|content\.type|support (image|vision|multi-?modal)|image\w*( inputs?)? (is|are) not supported|required for image input|不支持.*图/i;
const TOO_MANY = /(?:at most|up to|max(?:imum)?(?: of| is|:)?) (\d+)|(\d+) images? (?:is|are) allowed/i;

/** Keeps the newest `count` pictures, and replaces the others by the note. */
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

export function countPictures(messages: readonly AgentMessage[]): number {
  const shown = messages.flatMap((message): (AgentImage[] | undefined)[] => {
    if (message.role === "tool") return message.results.map(({ images }) => images);
    return message.role === "user" ? [message.images] : [];
  });
  return shown.flat().filter(Boolean).length;
}

interface PictureLimit {
  readonly pictures: number;
  /** Whether this limit applies to every request to this model. */
  readonly isKnown: boolean;
}

/** The number of pictures to be sent after a refusal. Undefined if the refusal has another reason. */
export function picturesAfter(
  { status, message }: ModelError,
  messages: readonly AgentMessage[],
  shown: number,
): PictureLimit | undefined {
  if (modelFailureIn(message) === "CONTENT_REFUSED") {
    // An old picture can be left out, since otherwise every further request would be refused. If a new one can't be
    // sent, the person has to be told.
    const latest = countPictures(messages.slice(messages.findLastIndex(({ role }) => role === "user")));
    return latest < shown ? { pictures: latest, isKnown: false } : undefined;
  }
  const seesNone = SEES_NONE.test(message);
  const mayBeForThem = status === 413 || ABOUT_PICTURES.test(message) || WORDLESS.test(message);
  if (!seesNone && !(mayBeForThem && REFUSED_WITH_PICTURES.includes(status))) return undefined;
  const [, most, allowed] = (/image/i.test(message) && TOO_MANY.exec(message)) || [];
  const named = Number(most ?? allowed ?? 0);
  const pictures = named < shown ? named : 0;
  return { pictures, isKnown: pictures > 0 || seesNone };
}
