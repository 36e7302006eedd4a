import { z } from "zod";
import { type AgentImage, type AgentToolDef, asObject, type JsonObject } from "../../../ai-core/index.ts";
import type { Thread } from "../../../shared/conversation/index.ts";
import type { TurnConnectors } from "../../connectors/turn-connectors.ts";
import type { TurnSlides } from "../../office/slides/turn-slides.ts";
import type { TurnWorkbook } from "../../office/workbooks/turn-workbook.ts";
import type { Backend } from "../../state.ts";
import type { Reply } from "../../turns/reply.ts";
import type { TurnSecrets } from "../../turns/secrets.ts";

/** What a turn's tools share. */
export interface TurnContext {
  readonly backend: Backend;
  readonly thread: Thread;
  /** The reply that the tool runs for. */
  readonly reply: Reply;
  readonly slides: TurnSlides;
  readonly workbook: TurnWorkbook;
  readonly connectors: TurnConnectors;
  readonly secrets: TurnSecrets;
  /** What the person has allowed or refused since they last spoke, so that they aren't asked the same again. */
  readonly decisions: Map<string, "allowed" | "refused">;
  /** The text files that the turn has written, by real path. */
  readonly written: Set<string>;
}

export interface ToolContext extends TurnContext {
  /** Raised when the person stops the turn. */
  readonly signal: AbortSignal;
}

export interface ToolResult {
  readonly output: string;
  readonly images: AgentImage[];
}

type Outcome = string | ToolResult | Promise<string | ToolResult>;

export interface Tool {
  readonly definition: AgentToolDef;
  /** Its input goes to people and to other agents, so names stand for secrets there too. */
  readonly tells?: boolean | undefined;
  /** Answers the model. What it throws reaches the model as the tool's error. */
  run(input: JsonObject, context: ToolContext): Outcome;
}

/** One record both tells the model what the input is, and checks it. */
export function defineTool<Input extends z.ZodType>(tool: {
  name: string;
  description: string;
  input: Input;
  tells?: true;
  run(input: z.output<Input>, context: ToolContext): Outcome;
}): Tool {
  let definition: AgentToolDef | undefined;
  return {
    // Not before a model is told of it: the backend's start would wait for the schemas of all tools.
    get definition() {
      definition ??= describe(tool);
      return definition;
    },
    tells: tool.tells,
    run(input, context) {
      const checked = tool.input.safeParse(input);
      if (!checked.success) throw new Error(`Invalid input.\n${z.prettifyError(checked.error)}`);
      return tool.run(checked.data, context);
    },
  };
}

function describe({ name, description, input }: { name: string; description: string; input: z.ZodType }): AgentToolDef {
  const { $schema: _, ...inputSchema } = asObject(JSON.parse(JSON.stringify(z.toJSONSchema(input, { io: "input" }))));
  return { name, description, inputSchema };
}
