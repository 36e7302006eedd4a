/** What an agent had asked when the backend stopped. Its card is gone by then, so the reply has to say it. */
import { z } from "zod";
import { QuestionSchema, type ToolEvent } from "../../shared/conversation/index.ts";

const AskedSchema = z.object({ questions: z.array(QuestionSchema) });

/** Markdown; nothing unless the last thing that the agent did was to ask. */
export function unansweredQuestions(toolEvents: readonly ToolEvent[]): string {
  const last = toolEvents.at(-1);
  if (last?.type !== "tool_use" || last.label !== "ask_user_question") return "";
  return questionsIn(last.detail)
    .map(({ question, options }) => {
      const choices = options.map(({ label, description }) => `- ${[label, description].filter(Boolean).join("：")}`);
      return [`**${question}**`, choices.join("\n")].filter(Boolean).join("\n\n");
    })
    .join("\n\n");
}

function questionsIn(detail = ""): z.output<typeof AskedSchema>["questions"] {
  try {
    return AskedSchema.parse(JSON.parse(detail)).questions;
  } catch {
    // A very long one was cut off when it was stored.
    return [];
  }
}
