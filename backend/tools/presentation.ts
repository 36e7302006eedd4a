/** The tools that open and deliver a presentation. Those for editing it come from the slides editor. */
import { stat } from "node:fs/promises";
import { dirname, isAbsolute, join } from "node:path";
import { z } from "zod";
import type { AgentToolDef } from "../../ai-core/index.ts";
import { unlessMissing } from "../../machine/index.ts";
import { SLIDE_STYLES } from "../../shared/slide-styles/index.ts";
import { isOriginal, liesIn, makeFolder, pathFrom } from "../files/index.ts";
import { NotAllowed } from "../interactions/index.ts";
import { BLANK_DECK, copyToWorkOn, withAllChanges } from "../office/index.ts";
import { allowWebFile, fileStatus, projectPathInput, reach } from "./reach.ts";
import { defineTool, type Tool, type ToolContext } from "./tool.ts";
import { allowChange } from "./write-file.ts";

const STYLES = SLIDE_STYLES.map(({ id, suits }) => `${id}: ${suits}.`).join(" ");

export const openPresentation = defineTool({
  name: "open_pptx",
  description:
    "Opens a presentation in the editor beside the conversation, and gives you the tools to read and edit it. It is edited in place. Only one in input/ stays as it is: its edits are saved under a new name in output/, and whoever opens it again goes on there. A presentation that you had open is saved and delivered first.",
  input: z.object({
    workingPath: projectPathInput,
    createIfMissing: z.boolean().optional().describe("Makes a new 16:9 deck at a new path in output/"),
    startOver: z
      .boolean()
      .optional()
      .describe("Begins anew from a file in input/ as it was given, such as for another version of it"),
    style: z
      .enum([BLANK_DECK, ...SLIDE_STYLES.map(({ id }) => id)])
      .optional()
      .describe(
        `The look of a new deck, whose pages compose_deck then makes. ${STYLES} The person's own choice goes before yours. "${BLANK_DECK}", for a poster or a page of your own design, has no look`,
      ),
    slideCount: z.int().min(1).max(50).optional().describe("The pages of a blank deck; 1 unless stated"),
  }),
  run: ({ workingPath: path, startOver = false, ...creation }, context) =>
    context.slides.opening(async () => {
      const asked = await reach(context, path);
      const elsewhere = await context.slides.whereabouts(asked);
      if (elsewhere) return elsewhere;
      const output = join(context.thread.projectPath, "output");
      const isNew = creation.createIfMissing && liesIn(output, asked) && !(await unlessMissing(stat(asked)));
      if (isNew) await makeFolder(dirname(asked));
      else await fileStatus(context, asked, path);
      const { workingPath, note } = isNew ? { workingPath: asked } : await placeOfEdits(context, asked, startOver);
      const next = await context.slides.open({ workingPath, ...creation }, context.signal);
      const opened = workingPath === asked ? path : pathFrom(context.thread.projectPath, workingPath);
      return [`${opened} is open.`, note, next].filter(Boolean).join(" ");
    }),
});

interface Place {
  readonly workingPath: string;
  readonly note?: string;
}

/**
 * The path for changes to a presentation. All go to the same file: the presentation itself if the person agrees, or
 * else a copy.
 */
async function placeOfEdits(context: ToolContext, asked: string, startOver: boolean): Promise<Place> {
  const { backend, thread } = context;
  const [name, input] = [pathFrom(thread.projectPath, asked), join(thread.projectPath, "input")];
  const isGiven = liesIn(input, asked);
  const latest = isGiven && startOver ? asked : await withAllChanges(backend, thread, asked);
  const isElsewhere = latest !== asked && !liesIn(input, latest);
  if (isGiven || !isOriginal(backend, thread, asked)) {
    return isElsewhere
      ? { workingPath: latest, note: `It is ${name} with all changes up to now.` }
      : { workingPath: asked };
  }
  try {
    await allowChange(context, asked);
    const earlier = `Earlier changes to a copy of it lie in ${pathFrom(thread.projectPath, latest)}, and not in this file.`;
    return isElsewhere ? { workingPath: asked, note: earlier } : { workingPath: asked };
  } catch (error) {
    if (!(error instanceof NotAllowed)) throw error;
    const workingPath = latest === asked ? await copyToWorkOn(backend, thread, asked) : latest;
    return { workingPath, note: `The person wants ${name} left as it is, so this copy gets the changes.` };
  }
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
  run: (_, { slides }) => slides.saveAsAsked(),
});

/** The fields in which tools of the editor take a file: by its path, and pictures also by their address. */
const FILE_INPUTS: Readonly<Record<string, string>> = {
  insert_web_image: "url",
  replace_image: "url",
  register_asset: "source",
  register_media: "source",
  install_template: "source",
};

/** Wraps a tool of the slides editor. */
export function presentationTool(definition: AgentToolDef): Tool {
  const field = FILE_INPUTS[definition.name];
  return {
    definition,
    async run(input, context) {
      const file = field && input[field];
      const located = field && typeof file === "string" ? { [field]: await locate(file, context) } : {};
      return context.slides.call(definition, { ...input, ...located });
    },
  };
}

/** The editor only takes absolute paths, but models know a file by its path in the project folder. */
async function locate(file: string, context: ToolContext): Promise<string> {
  if ((await allowWebFile(context, file)) || file.startsWith("data:") || isAbsolute(file)) return file;
  const real = await reach(context, file);
  await fileStatus(context, real, file);
  return real;
}
