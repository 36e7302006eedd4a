/** Adds masters and layouts, which an agent describes or takes from another file. Existing ones aren't changed. */
import { isAbsolute } from "node:path";
import { z } from "zod";
import { isRecord } from "../../../shared/index.ts";
import { copySlide, openPptx } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { readAuthorizedFileBytes } from "../files/local-files.ts";
import { fail, ToolRefusal } from "../framework/results.ts";
import { defineTool, revisionSchema } from "../framework/tool.ts";
import type { ToolCall } from "../framework/tool-call.ts";
import { MAX_BATCH_OPS } from "../ops/deck-units.ts";
import { templateFamilySchema } from "./template-family.ts";

/** Applies the ops. Returns what each of them has reported. */
async function applyAll(call: ToolCall, commands: readonly OpRecord[], expectedRevision: number) {
  const { mutation, snapshot } = await call.mutate({ commands, isolation: "atomic", expectedRevision });
  const { applied, records = [] } = mutation.transaction;
  if (!applied) throw new ToolRefusal(JSON.stringify(mutation.transaction));
  return { outcomes: records.map(({ after }) => after).filter(isRecord), snapshot };
}

export const createTemplateFamilyTool = defineTool({
  name: "create_template_family",
  kind: "write",
  description:
    "Create one real theme and master, with its layouts and their placeholders, in the current deck. It is atomic and leaves existing families intact. Elements can be text, preset shapes and freeforms; offsets and font sizes are px of this canvas. Read the returned layout paths before you make preview pages with addSlideWithLayout or setSlideLayout, and publish a reusable template only after a structural and a visual review.",
  args: {
    family: templateFamilySchema,
    unit: z.literal("canvas_px").optional(),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ family, unit, expectedRevision }, call) {
    const before = call.readSnapshot();
    const commands = call.inDeckUnits([{ op: "createTemplateFamily", family }], unit, before);
    const { outcomes, snapshot } = await applyAll(call, commands, expectedRevision ?? before.revision);
    return call.answer({ family: outcomes[0] }, snapshot);
  },
});

export const installTemplateTool = defineTool({
  name: "install_template",
  kind: "write",
  description:
    "Install the masters, layouts and themes that the pages of a local .pptx use, without adding those pages. Its canvas must match the live deck's, and the file is left untouched. The bindings map each source page's index to the installed layoutPath; use that with addSlideWithLayout or setSlideLayout.",
  args: {
    source: z
      .string()
      .min(1)
      .describe("An absolute .pptx path inside the invocation's workspace: 1 to 100 pages, at most 20 MB."),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ source, expectedRevision }, call) {
    const { invocation } = call.session;
    if (!invocation || !isAbsolute(source)) {
      return fail("Template source needs an absolute path inside the authorized invocation workspace.");
    }
    const { sizeEmu, revision } = call.readSnapshot();
    const { bytes } = await readAuthorizedFileBytes(source, invocation.scope, ["pptx"], "template");
    const template = await openPptx(bytes);
    const { size, slides } = template.deck;
    if (size.cx !== sizeEmu.cx || size.cy !== sizeEmu.cy) {
      return fail("Template canvas differs from the live document; prepare a matching template before installation.");
    }
    if (slides.length < 1 || slides.length > MAX_BATCH_OPS)
      return fail("A native template needs 1–100 preview slides.");
    const commands = slides.map((_, index) => {
      const bundle = copySlide(template, index);
      if (!bundle?.chain) throw new ToolRefusal(`Source preview slide ${index} has no native template chain.`);
      return { op: "installTemplateLayout", bundle };
    });
    const { outcomes, snapshot } = await applyAll(call, commands, expectedRevision ?? revision);
    return call.answer(
      { bindings: outcomes.map((paths, sourceSlideIndex) => ({ sourceSlideIndex, ...paths })) },
      snapshot,
    );
  },
});
