import { z } from "zod";
import { type AgentToolDef, asObject, type JsonObject } from "../../ai-core/index.ts";
import type { AgentToolName } from "../../shared/agent-tools/index.ts";
import type { Asker, TurnSecrets } from "../interactions/index.ts";
import type { ToolResult, TurnSlides, TurnWorkbook } from "../office/index.ts";

export interface ToolContext extends Asker {
  readonly slides: TurnSlides;
  readonly workbook: TurnWorkbook;
  readonly secrets: TurnSecrets;
  /** The text files that the turn has written since the model last chose what the person gets, by real path. */
  readonly written: Set<string>;
  /** The greatest size of an answer. The model only gets the beginning of a longer one. */
  readonly maxBytes: number;
  /**
   * The text files for which an earlier call of this step has reported changes of the person, which the model hasn't
   * read yet.
   */
  readonly unread: Set<string>;
}

/** The context that all tools of a turn share. */
export type TurnContext = Omit<ToolContext, "signal" | "maxBytes" | "unread">;

type Outcome = string | ToolResult | Promise<string | ToolResult>;

export interface Tool {
  readonly definition: AgentToolDef;
  /** The input is shown to people and other agents, so secrets are replaced by their names there, too. */
  readonly tells?: boolean | undefined;
  /** Runs the tool and returns its result. An error is passed on to the model. */
  run(input: JsonObject, context: ToolContext): Outcome;
}

/** Defines a tool. Its schema both describes the input to the model and checks it. */
export function defineTool<Input extends z.ZodType>(tool: {
  name: AgentToolName;
  description: string;
  input: Input;
  tells?: true;
  run(input: z.output<Input>, context: ToolContext): Outcome;
}): Tool {
  let definition: AgentToolDef | undefined;
  return {
    // The schema is created when it is first needed. Otherwise the backend's start would have to wait for those of all
    // tools.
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
