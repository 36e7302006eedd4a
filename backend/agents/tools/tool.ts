import { z } from "zod";
import { type AgentToolDef, asObject } from "../../../ai-core/index.ts";
import type { AgentEventBody, ChatMessage } from "../../../shared/conversation/index.ts";

export interface ToolContext {
  readonly projectPath: string;
  /** The reply that the tool runs for. */
  readonly reply: { readonly message: ChatMessage | undefined; add(event: AgentEventBody): void };
  /** Raised when the person stops the turn. */
  readonly signal: AbortSignal;
}

export interface Tool {
  readonly definition: AgentToolDef;
  /** Answers the text for the model. What it throws reaches the model as the tool's error. */
  run(input: unknown, context: ToolContext): string | Promise<string>;
}

/** One record both tells the model what the input is, and checks it. */
export function defineTool<Input extends z.ZodType>(tool: {
  name: string;
  description: string;
  input: Input;
  run(input: z.output<Input>, context: ToolContext): string | Promise<string>;
}): Tool {
  const { $schema: _, ...inputSchema } = asObject(
    JSON.parse(JSON.stringify(z.toJSONSchema(tool.input, { io: "input" }))),
  );
  return {
    definition: { name: tool.name, description: tool.description, inputSchema },
    run(input, context) {
      const checked = tool.input.safeParse(input);
      if (!checked.success) throw new Error(`Invalid input.\n${z.prettifyError(checked.error)}`);
      return tool.run(checked.data, context);
    },
  };
}
