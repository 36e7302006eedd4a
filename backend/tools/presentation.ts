/** The two ends of work on a presentation. The tools in between are the slides editor's own. */

import { stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { z } from "zod";
import type { AgentToolDef } from "../../ai-core/index.ts";
import { unlessMissing } from "../../machine/index.ts";
import { SLIDE_STYLES } from "../../shared/slide-styles/index.ts";
import { copyUnderFreeName, isOriginal, liesIn, makeFolder } from "../files/index.ts";
import { BLANK_DECK } from "../office/index.ts";
import { allowWebFile, fileStatus, projectPathInput, reach } from "./reach.ts";
import { defineTool, type Tool, type ToolContext } from "./tool.ts";

const STYLES = SLIDE_STYLES.map(({ id, suits }) => `${id}: ${suits}.`).join(" ");

export const openPresentation = defineTool({
  name: "open_pptx",
  description:
    "Opens a presentation in the editor beside the conversation, and gives you the tools to read and edit it. A file in output/ is edited in place. One in input/ stays as it is: its edits are saved under a new name in output/, which is the one to go on from. A presentation that you had open is saved and delivered first.",
  input: z.object({
    workingPath: projectPathInput,
    createIfMissing: z.boolean().optional().describe("Makes a new 16:9 deck at a new path in output/"),
    style: z
      .enum([BLANK_DECK, ...SLIDE_STYLES.map(({ id }) => id)])
      .optional()
      .describe(
        `The look of a new deck, whose pages compose_deck then makes. ${STYLES} The person's own choice goes before yours. "${BLANK_DECK}", for a poster or a page of your own design, has no look`,
      ),
    slideCount: z.int().min(1).max(50).optional().describe("The pages of a blank deck; 1 unless stated"),
  }),
  async run({ workingPath: asked, ...creation }, context) {
    const elsewhere = await context.slides.whereabouts(await reach(context, asked));
    if (elsewhere) return elsewhere;
    const { path, workingPath } = await workingCopy(context, asked);
    const isNew = creation.createIfMissing && liesIn(join(context.thread.projectPath, "output"), workingPath);
    if (isNew) await makeFolder(dirname(workingPath));
    else await fileStatus(context, workingPath, path);
    const next = await context.slides.open({ workingPath, ...creation }, context.signal);
    return `${path} is open. ${next}`;
  },
});

/** In a folder of the person's own, their presentations lie anywhere. Only a copy of one is edited. */
async function workingCopy(context: ToolContext, path: string): Promise<{ path: string; workingPath: string }> {
  const { backend, thread } = context;
  const workingPath = await reach(context, path);
  const isTheirs = isOriginal(backend, thread, workingPath) && !liesIn(join(thread.projectPath, "input"), workingPath);
  if (!isTheirs || !(await unlessMissing(stat(workingPath)))?.isFile()) return { path, workingPath };
  const copy = await backend.copying.run(() => copyUnderFreeName(thread, workingPath));
  return { path: copy, workingPath: join(thread.projectPath, copy) };
}

export function morePresentationTools(names: readonly string[]) {
  return defineTool({
    name: "show_more_deck_tools",
    description: "Adds special tools of the editor, for when those that you have won't do. Name those that you need.",
    input: z.object({ names: z.array(z.enum(names)) }),
    async run({ names }, { slides }) {
      slides.showTools(names);
      return "They are there from your next step on.";
    },
  });
}

export const savePresentation = defineTool({
  name: "save_pptx",
  description:
    "Saves the open presentation and delivers it to the person. It also happens by itself when you finish your answer.",
  input: z.object({}),
  run: async (_, { slides }) => `Saved and delivered: ${await slides.save()}`,
});

/** Where these tools of the editor are given a picture: by its address, for one. */
const PICTURE_INPUTS: Readonly<Record<string, string>> = {
  insert_web_image: "url",
  replace_image: "url",
  register_asset: "source",
};

/** A tool of the editor's own. */
export function presentationTool(definition: AgentToolDef): Tool {
  return {
    definition,
    async run(input, context) {
      const picture = input[PICTURE_INPUTS[definition.name] ?? ""];
      if (typeof picture === "string") await allowWebFile(context, picture);
      return context.slides.call(definition, input);
    },
  };
}
