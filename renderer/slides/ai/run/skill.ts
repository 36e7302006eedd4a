/** The prompt and the tools, as the agent loop takes them. */
import type { AgentSkill, AgentToolCall, ToolExecution } from "../../../../ai-core/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { editor } from "../../editor/index.ts";
import { isPicture } from "../attachments.ts";
import { useAi } from "../store.ts";
import { ADDING_TOOLS } from "../tools/adding.ts";
import { CLOUD_TOOLS } from "../tools/cloud.ts";
import { EDITING_TOOLS } from "../tools/editing.ts";
import { OP_TOOLS } from "../tools/ops.ts";
import { PAGE_TOOLS } from "../tools/pages.ts";
import { READING_TOOLS } from "../tools/reading.ts";
import type { ToolContext } from "../tools/tool.ts";
import { describePresentationState, SYSTEM_PROMPT } from "./prompt.ts";
import { describeSelection } from "./selection.ts";

const t = defineMessages({ onSlide: ["{label} · 第 {number} 页", "{label} · slide {number}"] });

const TOOLS = [...READING_TOOLS, ...EDITING_TOOLS, ...ADDING_TOOLS, ...OP_TOOLS, ...PAGE_TOOLS, ...CLOUD_TOOLS];

/** Describes a tool call to people in a few words. */
export function summaryOf({ name, input: { slideIndex } }: AgentToolCall): string {
  const label = TOOLS.find((tool) => tool.definition.name === name)?.label() ?? name;
  return typeof slideIndex === "number" ? t.onSlide({ label, number: slideIndex + 1 }) : label;
}

/** Creates the skill for the agent loop. `current` returns nothing between turns. */
export function createSkill(current: () => ToolContext | undefined): AgentSkill {
  const offered = (context = current()) => TOOLS.filter((tool) => context && tool.isOffered(context));
  return {
    id: "slides",
    get systemPrompt() {
      const { style } = useAi.getState();
      return style ? `${SYSTEM_PROMPT}\n\nThe style that new slides follow:\n${style.styleSkill}` : SYSTEM_PROMPT;
    },
    get tools() {
      return offered().map((tool) => tool.definition);
    },
    buildContext() {
      const context = current();
      return context ? describeTurn(context) : "";
    },
    async executeTool(call, signal): Promise<ToolExecution> {
      const context = current();
      const tool = offered(context).find(({ definition }) => definition.name === call.name);
      const summary = summaryOf(call);
      try {
        if (!context || !tool) throw new Error(`${call.name} is not available for this request.`);
        const answer = await tool.run(call.input, { ...context, signal });
        const { text, images } = typeof answer === "string" ? { text: answer, images: undefined } : answer;
        return { output: text, summary, ...(images && { images }) };
      } catch (error) {
        return { output: errorMessage(error), isError: true, summary };
      }
    },
  };
}

function describeTurn({ turn, files }: ToolContext): string {
  const { request, scope, slideIndex, textTargetIds, attachments } = turn;
  const { slides } = editor.getState();
  const selection = request.selection ?? { elements: scope };
  const lines = [
    describePresentationState(slides, slideIndex, textTargetIds),
    ...describeSelection(selection, slides, scope !== undefined),
  ];
  for (const file of attachments) {
    const use = isPicture(file) ? "shown to you; add_picture places it" : "read it with read_attachment";
    lines.push(`Attachment ${files.indexOf(file) + 1}: ${JSON.stringify(file.name)} (${use}).`);
  }
  if (useAi.getState().messages.at(-3)?.takenBack) lines.push("The user has taken back your last changes.");
  return lines.join("\n");
}
