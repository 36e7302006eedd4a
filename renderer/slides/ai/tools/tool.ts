/**
 * The interface of the panel's tools. A tool returns a text in English for the model, and throws errors that the model
 * should correct.
 */
import { z } from "zod";
import { type AgentImage, type AgentToolDef, asObject, type JsonObject } from "../../../../ai-core/index.ts";
import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { api, pathTo } from "../../editor/index.ts";
import { editInTurn } from "../run/checkpoints.ts";
import type { Turn } from "../run/turn.ts";
import { allowedIds, cardOf, lastingId, scopedNodes } from "../scope.ts";
import type { CloudAccess } from "../settings/settings.ts";
import type { Attachment } from "../store.ts";

export interface ToolContext {
  readonly turn: Turn;
  /** The chat's attachments, which the model counts from 1. */
  readonly files: readonly Attachment[];
  readonly cloud: CloudAccess;
}

export interface ToolCall extends ToolContext {
  readonly signal: AbortSignal;
}

/** The answer of a tool: a text, or one with pictures. */
export type ToolAnswer = string | { readonly text: string; readonly images: AgentImage[] };

export interface Tool {
  readonly definition: AgentToolDef;
  readonly label: () => string;
  isOffered(context: ToolContext): boolean;
  run(input: JsonObject, call: ToolCall): Promise<ToolAnswer>;
}

interface ToolSpec<Input> {
  readonly name: string;
  readonly label: () => string;
  readonly description: string;
  readonly input: z.ZodType<Input>;
  readonly isOffered?: (context: ToolContext) => boolean;
  run(input: Input, call: ToolCall): Promise<ToolAnswer>;
}

export function defineTool<Input>({ name, label, description, input, isOffered, run }: ToolSpec<Input>): Tool {
  const { $schema: _, ...inputSchema } = asObject(JSON.parse(JSON.stringify(z.toJSONSchema(input, { io: "input" }))));
  return {
    definition: { name, description, inputSchema },
    label,
    isOffered: isOffered ?? (() => true),
    run: (given, call) => run(parsed(input, given), call),
  };
}

export function parsed<Value>(schema: z.ZodType<Value>, value: unknown): Value {
  const result = schema.safeParse(value);
  if (!result.success) throw new Error(`Invalid arguments:\n${z.prettifyError(result.error)}`);
  return result.data;
}

/**
 * An object as JSON text, since not every provider can declare one whose fields are open. Some models send the object
 * itself all the same.
 */
export const jsonText = z.preprocess(
  (value) => (typeof value === "object" ? JSON.stringify(value) : value),
  z.string().min(1),
);

export const slideIndex = z.int().min(0).max(10_000).describe("0-based");

/** Offers a tool only for requests that aren't limited to selected elements, since it reaches beyond them. */
export const withoutScope = ({ turn }: ToolContext) => !turn.scope;

/** Reads a slide from the document. The page shows an edit only a moment later. */
export async function readSlide(index: number): Promise<RenderSlide> {
  const answer = await api.query({ kind: "slide", slideIndex: index });
  if (!answer.ok) throw new Error(answer.error.message);
  if (answer.value.kind !== "slide") throw new Error(`There is no slideIndex ${index}.`);
  return answer.value.slide;
}

export function attachmentAt({ files }: ToolContext, number: number): Attachment {
  const file = files[number - 1];
  if (!file) throw new Error(`There is no attachment ${number}. Those from before a restart must be attached again.`);
  return file;
}

export function requireInScope({ turn: { scope } }: ToolContext, slide: RenderSlide, ids: readonly string[]): void {
  const allowed = scope && allowedIds(scope, slide);
  if (allowed && (ids.length === 0 || !ids.every((id) => allowed.has(id)))) {
    throw new Error("That would change something outside the requested AI scope.");
  }
}

/** Notes which elements a turn has changed. The groups around them count too, and the selected texts on a card. */
export function noteChanged({ turn }: ToolContext, slide: RenderSlide, ids: readonly string[]): void {
  const selected = turn.scope ? scopedNodes(turn.scope, slide) : [];
  const onCards = selected.filter((node) => ids.includes(cardOf(node, slide)?.sourceId ?? ""));
  for (const node of [...ids.flatMap((id) => pathTo(slide, id)), ...onCards]) turn.mutatedIds.add(lastingId(node));
}

type Failed = { readonly error: string };

function hasSucceeded<Answer extends object>(answer: Answer): answer is Exclude<Answer, Failed> {
  return !("error" in answer);
}

/** Sends an edit. Throws if the answer is nothing or an error. */
export async function edit<Answer extends object>({ turn, signal }: ToolCall, send: () => Promise<Answer | null>) {
  const answer = await editInTurn(turn, signal, send);
  if (answer && hasSucceeded(answer)) return answer;
  throw new Error(answer && "error" in answer ? String(answer.error) : "The presentation rejected the edit.");
}

/** Waits for a slow call, but only until the run is stopped. The call can't be cancelled, and changes nothing. */
export function unlessStopped<Answer>({ signal }: ToolCall, asked: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    signal.addEventListener("abort", () => reject(new Error("The user stopped the run.")), { once: true });
    asked.then(resolve, reject);
  });
}
