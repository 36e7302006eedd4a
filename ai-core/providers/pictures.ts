/** Pictures on their way to a model, which may not be able to see any. */
import type { AgentImage, AgentMessage } from "../messages.ts";

export const PICTURE_DROPPED = "(A picture stood here. Read it again if you need to see it.)";
export const PICTURE_REFUSED =
  "(A picture stood here, which you cannot be shown. Say so if it matters, and do not guess at it.)";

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

export function countPictures(messages: readonly AgentMessage[]): number {
  const shown = messages.flatMap((message): (AgentImage[] | undefined)[] => {
    if (message.role === "tool") return message.results.map(({ images }) => images);
    return message.role === "user" ? [message.images] : [];
  });
  return shown.flat().filter(Boolean).length;
}
