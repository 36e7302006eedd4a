/**
 * Requests of editors and agents to the conversation page. Each is answered by a control request whose name begins with
 * "complete-".
 */
import { z } from "zod";
import { translationRequestSchema } from "../slide-translation/index.ts";
import { surfaceHandle as surface } from "./records.ts";

const notBlank = (max: number) => z.string().max(max).regex(/\S/);

export const aiPresetRequestSchema = z.strictObject({
  prompt: notBlank(10_000),
  requestId: z.uuidv4(),
  slideIndex: z.int().min(0),
  translation: translationRequestSchema.optional(),
});

export const editInstruction = notBlank(2000);

const selection = z.object({
  slideIndex: z.int().min(0),
  selectedIds: z.array(z.string()).readonly(),
  /** The ids of the selected elements, with those that agents' tools use. */
  selectedRefs: z.array(z.object({ sourceId: z.string(), toolId: z.string() })),
});

const selectionEdit = selection.extend({ instruction: editInstruction });

const fromEditor = z.object({ requestId: z.string(), documentId: z.string(), surface });

/** The requests, which are sent as desktop events. */
export const PPTX_RELAY_EVENTS = {
  /** This request and the next one are answered by "complete-factcheck". */
  "pptx-factcheck": fromEditor,
  "pptx-ai-edit": fromEditor.extend({ edit: selectionEdit }),
  /** The person wants to write about the selection, and may have begun to. Also answered by "complete-factcheck". */
  "pptx-assistant": fromEditor.extend({ selection, typed: editInstruction.optional() }),
  /**
   * The editor's assistant needs a model. Also answered by "complete-factcheck", whether or not the person has added
   * one.
   */
  "pptx-model": fromEditor,
  /** Answered by "complete-translation". */
  "pptx-ai-preset": fromEditor.extend(aiPresetRequestSchema.shape),
  /** Answered by "complete-mcp-open". */
  "pptx-open-copy": z.object({ requestId: z.string(), filePath: z.string(), threadId: z.string().optional() }),
  /** An agent has opened another file in a surface. There is no answer. */
  "pptx-file-switched": z.object({ threadId: z.string(), workingPath: z.string(), previousSurface: surface, surface }),
};

export const XLSX_RELAY_EVENTS = {
  /** Answered by "complete-factcheck". */
  "xlsx-factcheck": z.object({ requestId: z.string(), threadId: z.string(), title: z.string(), surface }),
  /** An agent wants to open a file of its thread beside it. Answered by "complete-mcp-open". */
  "xlsx-open-file": z.object({ requestId: z.string(), filePath: z.string(), threadId: z.string().optional() }),
};

export type AiPresetRequest = z.infer<typeof aiPresetRequestSchema>;
export type DeckSelection = z.infer<typeof selection>;
export type SelectionEdit = z.infer<typeof selectionEdit>;
