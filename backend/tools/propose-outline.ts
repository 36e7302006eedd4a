import { z } from "zod";
import { OutlineSchema, outlinePages } from "../../shared/conversation/index.ts";
import { askQuestions } from "../interactions/index.ts";
import { defineTool } from "./tool.ts";

const QUESTION = { header: "大纲", question: "大纲已拟好，按它制作演示文稿吗？", options: [] };

export const proposeOutline = defineTool({
  name: "propose_outline",
  tells: true,
  description:
    'Shows the person the outline of a presentation that you are about to make, and waits. They retitle, move and drop pages, or tell you what else they want. Write "# " and the presentation\'s name, then for each page a line "### P1: " with the title that it will have, numbered on, and below it two to four short points: what it says, and the figures, chart or picture that it shows.',
  input: z.object({
    outline: OutlineSchema.shape.text.refine(
      (text) => outlinePages(text).length > 1,
      'Begin each page with a line such as "### P1: 封面"',
    ),
  }),
  async run({ outline }, context) {
    const { reply } = context;
    reply.add({ type: "outline", outline: { text: outline, isAgreed: false } });
    reply.save();
    const outcome = await askQuestions(context, [QUESTION], reply.messageId);
    const { answers, isByMessage } = outcome === "timed_out" ? { answers: [] } : outcome;
    const text = answers[0]?.outline ?? outline;
    reply.add({ type: "outline", outline: { text, isAgreed: true } });
    if (outcome === "timed_out") return "The person did not answer in time. Go on with your outline.";
    const wish = answers[0]?.custom_input?.trim();
    return [
      text !== outline
        ? `The person has changed the outline. It now reads:\n\n${text.trim()}`
        : !isByMessage && "The person agrees with the outline.",
      wish && `They add: ${wish}\nFollow that without asking again, unless it takes another outline.`,
      isByMessage
        ? "Their answer follows as a message. If it asks for other pages, propose them; if not, make these."
        : "Make these pages, in this order and with these titles.",
    ]
      .filter(Boolean)
      .join("\n\n");
  },
});
