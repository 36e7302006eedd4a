/** Defines tools as data, and adds the arguments that all tools of a kind have in common. */
import { z } from "zod";
import type { AgentToolName } from "../../../shared/agent-tools/index.ts";
import type { ToolResult } from "./results.ts";
import type { ToolCall } from "./tool-call.ts";
import type { ToolSession } from "./tool-session.ts";

/**
 * The kind of a tool. A "session" tool needs no document. With the others, an agent can specify the document. If a
 * "write" is repeated with the same request id, its result is replayed.
 */
type ToolKind = "session" | "read" | "write";

/** The tools that only programs call. They aren't shown to people. */
type ForPrograms = "ping" | "begin_ai_run" | "commit_ai_run" | "cancel_ai_run";

interface ToolDeclaration<Args> {
  readonly name: AgentToolName | ForPrograms;
  readonly kind: ToolKind;
  readonly description: string;
  /**
   * Whether the tool can be bound to a page by `slideId`. The page then determines its `slideIndex` and
   * `expectedRevision`.
   */
  readonly onPage?: true;
  /** The tool changes nothing, although its kind isn't "read". */
  readonly changesNothing?: true;
  /** Only one of the tools with this mark runs on a document at a time. */
  readonly exclusive?: true;
  readonly isOffered?: (session: ToolSession) => boolean;
  /** Runs the tool. An error that it throws becomes an error result. */
  run(args: Args, call: ToolCall): ToolResult | Promise<ToolResult>;
}

/** A tool. `run` only gets arguments that match `schema`, and unknown ones are refused. */
export interface Tool extends ToolDeclaration<Record<string, unknown>> {
  readonly schema: z.ZodObject;
}

export const revisionSchema = z
  .int()
  .min(0)
  .describe("The revision in the latest session-meta, from a read or the previous write. Refresh it after every step.");

export const slideIndexSchema = z.int().min(0).describe("0-based page index: P1 is 0.");
export const slideIndexesSchema = z.array(z.int().min(0)).min(1).max(30).describe("0-based page indexes.");
export const stableSlideIdSchema = z
  .string({
    // Models that have read a page by its index often continue to use it, so this tells where to find the id.
    error: 'read_slide and get_deck_outline say the stable id of each page, such as "s_2", which is needed',
  })
  .min(1)
  .describe('A stable slideId from get_deck_outline, such as "s_2".');
export const elementIdSchema = z.string().min(1).describe("An element id from read_slide.");
export const colorSchema = z.string().regex(/^#[0-9a-fA-F]{6}$/);

export function trimmedText(maxLength: number) {
  return z.string().trim().min(1).max(maxLength);
}

const documentArgs = {
  expectedDocumentId: z
    .string()
    .min(1)
    .optional()
    .describe("The documentId of your latest read; the call is refused on any other deck. Required after switch_file."),
};

const writeArgs = {
  requestId: z
    .string()
    .min(1)
    .max(160)
    .optional()
    .describe(
      "One id per write. A repeat with the same id and identical arguments gets the first answer, also if that was a failure, and is applied once in this MCP session. A new edit and a new attempt need a new id.",
    ),
};

const pageArgs = {
  slideId: z
    .string()
    .min(1)
    .optional()
    .describe(
      'Binds the call to one page ("s_2"), in place of slideIndex and expectedRevision: edits of other pages then never make it stale.',
    ),
  expectedSlideRevision: z
    .int()
    .min(0)
    .optional()
    .describe("With slideId: the slideRevision of your latest read of that page."),
};

/** The arguments that the framework itself reads. */
export const frameworkArgs = z.object({ ...documentArgs, ...writeArgs, ...pageArgs }).partial();

export function defineTool<Shape extends z.ZodRawShape>(
  declaration: ToolDeclaration<z.output<z.ZodObject<Shape>>> & { readonly args: Shape },
): Tool;
export function defineTool({
  args,
  ...tool
}: ToolDeclaration<Record<string, unknown>> & { args: z.ZodRawShape }): Tool {
  const shape = {
    ...args,
    ...(tool.onPage && pageArgs),
    ...(tool.kind === "write" && writeArgs),
    ...(tool.kind !== "session" && documentArgs),
  };
  // Unknown arguments are refused. Otherwise, the agent would believe that they had an effect.
  const schema = z.strictObject(shape, {
    error: (issue) =>
      issue.code === "unrecognized_keys"
        ? `${tool.name} has no argument ${issue.keys.map((key) => `"${key}"`).join(", ")}. It takes: ${Object.keys(shape).join(", ")}.`
        : undefined,
  });
  return { ...tool, schema };
}
