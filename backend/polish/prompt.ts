import type { PolishRequest } from "../../shared/conversation/index.ts";

const POLISH = `A person is about to ask an office assistant for something. You reword their request so that the assistant does it well the first time. You never carry the request out, and never answer it.
Say what is wanted, for whom and in what form, as far as the request tells or plainly implies it. Keep every fact, name, number, date, quotation, address and file name as it stands, and add none. Where something is left open, leave it open: no placeholders, no questions, no invented wishes.
Keep the person's language and voice, and keep it short: a few sentences, or a list where there are several points. A request that is clear already stays nearly as it is.
Answer with the new wording alone: no heading, no quotation marks around it, no remark.`;

export function polishInstruction({ prompt, purpose = [] }: PolishRequest): { system: string; text: string } {
  const system = purpose.length > 0 ? `${POLISH}\nThe request goes with: ${purpose.join(", ")}.` : POLISH;
  const text = prompt
    ? `<request>\n${prompt}\n</request>`
    : "They have not written anything yet. Write the request that somebody would most likely begin with, in Chinese, in one or two sentences, with a general subject that they can change.";
  return { system, text };
}
