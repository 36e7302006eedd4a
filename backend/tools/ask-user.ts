import { z } from "zod";
import { QuestionSchema } from "../../shared/conversation/index.ts";
import { askQuestions } from "../interactions/index.ts";
import { defineTool } from "./tool.ts";

const GO_ON = "Go on with your best judgement, and say what you assumed.";

export const askUserQuestion = defineTool({
  name: "ask_user_question",
  tells: true,
  description:
    "Asks the person up to four questions and waits. Use it only when the answer changes the result and can't be inferred. Give each a header of a few characters and two to four options, the one that you recommend first; they can always type an answer of their own.",
  input: z.object({ questions: z.array(QuestionSchema).min(1).max(4) }),
  async run({ questions }, context) {
    const outcome = await askQuestions(context, questions);
    if (outcome === "timed_out") return `The person did not answer in time. ${GO_ON}`;
    const answers = outcome.answers.filter(
      ({ selected_options, custom_input }) => selected_options.length > 0 || custom_input?.trim(),
    );
    const told = answers.length > 0 && `The person answered: ${JSON.stringify(answers)}`;
    if (outcome.isByMessage) return [told, "Their own words follow as a message."].filter(Boolean).join("\n");
    return told || `The person skipped the questions. ${GO_ON}`;
  },
});
