/** The tools with which a lease opens its document. */
import { z } from "zod";
import { ok } from "../framework/results.ts";
import { defineTool } from "../framework/tool.ts";

const requestIdSchema = z.string().regex(/^[a-zA-Z0-9_-]{1,128}$/);
const workingPathSchema = z.string().min(1).describe("Absolute path of the .pptx working copy.");

export const openPptxTool = defineTool({
  name: "open_pptx",
  kind: "session",
  description:
    'Open a presentation in the editor and bind this invocation to it; call it before any other tool. Nothing is copied: a file in the workspace\'s input folder stays protected (its first edited save goes to a new output file), and a file in output is edited in place. A copy anywhere else needs its ".copy.json" receipt and that receipt\'s requestId. With createIfMissing, a .pptx path inside the authorized scope that does not exist yet becomes a blank deck. Edit only after status "ready". Once bound, use switch_file to change decks.',
  args: {
    workingPath: workingPathSchema,
    requestId: requestIdSchema.describe("A stable id for this opening; send the same one on a retry."),
    createIfMissing: z.boolean().optional().describe("Create a blank deck when the file does not exist."),
    slideCount: z
      .int()
      .min(1)
      .max(50)
      .optional()
      .describe("Pages of a created deck, default 1. Ignored for an existing file."),
  },
  isOffered: ({ invocation }) => invocation !== undefined,
  run: async (request, { session }) => ok(JSON.stringify(await session.invocation?.open(request))),
});

export const switchFileTool = defineTool({
  name: "switch_file",
  kind: "session",
  description:
    'Save the bound presentation and move this invocation, in the same editor, to another prepared working copy. No file is copied. Commit or cancel any AI run first. If preparation fails, the previous deck stays bound. On status "bound" the editor is not ready yet: repeat the identical request. After "ready", discard all old page and element ids, read the new deck, and pass the returned documentId as expectedDocumentId to every tool.',
  args: {
    workingPath: workingPathSchema,
    copyRequestId: requestIdSchema.describe("The requestId under which the target copy was prepared."),
    requestId: requestIdSchema.describe("A new, stable id for this switch; send the same one on a retry."),
    expectedDocumentId: z.string().min(1).describe("The documentId of the deck that you are leaving."),
    expectedRevision: z.int().min(0).describe("Its latest revision."),
  },
  isOffered: ({ invocation }) => invocation?.switchFile !== undefined,
  run: async (request, { session }) => ok(JSON.stringify(await session.invocation?.switchFile?.(request))),
});

export const pingTool = defineTool({
  name: "ping",
  kind: "session",
  changesNothing: true,
  description: 'Check that the live session and its deck are reachable. Answers "pong" and the current session-meta.',
  args: {},
  run: (_, call) => ok(`pong${call.metadata(call.readSnapshot())}`),
});
