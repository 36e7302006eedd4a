/** Adds a block to an existing page. The tool chooses its position and uses the page's style. */
import { z } from "zod";
import { withoutMarksIn } from "../../../shared/index.ts";
import { type AddedBlock, buildBatchLabelOps, planBlock } from "../../authoring/index.ts";
import { pictureColors } from "../../host-services/index.ts";
import { auditChangedPage, auditTouchedPages } from "../framework/audits.ts";
import { createdBy, recordsOf } from "../framework/compact-records.ts";
import { fail, ifAny, type ToolResult } from "../framework/results.ts";
import {
  colorSchema,
  defineTool,
  revisionSchema,
  slideIndexesSchema,
  slideIndexSchema,
  trimmedText,
} from "../framework/tool.ts";
import { OUTSIDE_THE_DECK, requirePage, type ToolCall } from "../framework/tool-call.ts";

export const batchAddLabelTool = defineTool({
  name: "batch_add_label",
  kind: "write",
  description:
    "Add one small label (a badge, notice or annotation) to several pages, in the same corner of each: the one that covers the least content. Do not compute page geometry for this yourself.",
  args: {
    slideIndexes: slideIndexesSchema,
    label: trimmedText(60),
    accentColor: colorSchema.optional().describe("#RRGGBB; default: the deck's accent colour."),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideIndexes, label, accentColor, expectedRevision }, call) {
    const before = call.readSnapshot();
    const commands = buildBatchLabelOps(before.slides, slideIndexes, label, { accent: accentColor, pictureColors });
    const themed = commands.map((op) => ({ ...op, themed: true }));
    const written = await call.commit({ commands: themed, expectedRevision }, "label transaction failed");
    const pages = slideIndexes.map((index) => index + 1);
    const fields = { applied: true, label, pages, records: recordsOf(written), saved: null };
    return call.answer({ ...fields, ...auditTouchedPages(written, call.asFound(before)) }, written.snapshot);
  },
});

const [position, extent] = [z.number().min(0).max(1), z.number().min(0.05).max(1)];

const placementArgs = {
  slideIndex: slideIndexSchema,
  caption: trimmedText(80).optional(),
  replaceElementId: z
    .string()
    .min(1)
    .optional()
    .describe("The block takes this element's place, and the element is removed."),
  region: z
    .object({ x: position, y: position, w: extent, h: extent })
    .optional()
    .describe("Fractions of the full canvas, inside the page. Not together with replaceElementId."),
  expectedRevision: revisionSchema.optional(),
};

const ON_PLACEMENT =
  "For a new page, create it first with compose_slide or append_slide. The block goes into the largest free part of the page's place for content, beside its text, footer and logo, unless you give replaceElementId or region (never both).";

export const addChartTool = defineTool({
  name: "add_chart_to_slide",
  kind: "write",
  description: `Add one native, editable chart to an existing page, in that page's own card treatment and colours. ${ON_PLACEMENT} Every series needs one value per category. Send only numbers that the user gave or that stand on a source page.`,
  args: {
    ...placementArgs,
    chartKind: z.enum(["bar", "line", "area", "pie", "doughnut"]),
    categories: z.array(trimmedText(80)).min(2).max(12),
    series: z
      .array(z.object({ name: trimmedText(80), values: z.array(z.number()).min(2).max(12) }))
      .min(1)
      .max(4),
  },
  run(sent, call) {
    const chart = withoutMarksIn(sent);
    const { categories, series } = chart;
    const uneven = series.find(({ values }) => values.length !== categories.length);
    if (uneven)
      return fail(`series "${uneven.name}" has ${uneven.values.length} values for ${categories.length} categories.`);
    return placeBlock(call, "chart", chart, { chart });
  },
});

export const addTableTool = defineTool({
  name: "add_table_to_slide",
  kind: "write",
  description: `Add one native, editable table to an existing page, in the deck's type sizes and colours. ${ON_PLACEMENT} Every row needs one cell per header.`,
  args: {
    ...placementArgs,
    headers: z.array(trimmedText(40)).min(2).max(6),
    rows: z
      .array(z.array(z.string().trim().max(80)).min(2).max(6))
      .min(1)
      .max(10)
      .describe("The rows below the headers."),
  },
  run(sent, call) {
    const table = withoutMarksIn(sent);
    const { headers, rows } = table;
    const uneven = rows.find(({ length }) => length !== headers.length);
    if (uneven)
      return fail(`row ${rows.indexOf(uneven) + 1} has ${uneven.length} cells for ${headers.length} headers.`);
    return placeBlock(call, "table", table, { table });
  },
});

/** Adds a block. Its position depends on the page's content, so the write requires the revision that was read. */
async function placeBlock(
  call: ToolCall,
  kind: "chart" | "table",
  request: z.infer<z.ZodObject<typeof placementArgs>>,
  block: AddedBlock,
): Promise<ToolResult> {
  const before = call.readSnapshot();
  const { slide, slideIndex } = requirePage(before, request.slideIndex, OUTSIDE_THE_DECK);
  const page = { ...before, template: call.readTemplateOf(slideIndex) };
  const { region, replaced, commands, trimmed = [] } = planBlock(page, slide, slideIndex, request, block);
  const { expectedRevision = before.revision } = request;
  // Colours of the theme are written as references, so that they change with it.
  const themed = commands.map((op) => ({ ...op, themed: true }));
  const written = await call.commit({ commands: themed, expectedRevision }, `${kind} block transaction failed`);
  const fields = {
    applied: true,
    slideIndex,
    pageNumber: slideIndex + 1,
    placedIn: region,
    replacedElement: replaced,
    trimmedTextBoxes: ifAny(trimmed),
    chartId: createdBy("addChart", written),
    records: recordsOf(written),
    saved: null,
    ...auditChangedPage(written.snapshot, slideIndex, call.asFound(before)),
  };
  return call.answer(fields, written.snapshot);
}
