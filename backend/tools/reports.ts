/**
 * The tools for Markdown reports: adding sources and reasoning, and revising a passage that the person has selected.
 */
import { isUtf8 } from "node:buffer";
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { z } from "zod";
import { unlessMissing } from "../../machine/index.ts";
import {
  citationsPathOf,
  type HighlightRange,
  inferencePagePath,
  parseInferenceGraphs,
  parseInferenceReference,
  provenancePathOf,
  sourceDigest,
} from "../../shared/reports/index.ts";
import { extensionOf } from "../files/index.ts";
import {
  bareLinks,
  citationsOf,
  EvidenceSchema,
  graphsOf,
  highlightRanges,
  inferencePage,
  nextProvenance,
} from "../reports/index.ts";
import { fileStatus, projectPathInput, reach } from "./reach.ts";
import { defineTool, type ToolContext } from "./tool.ts";
import { allowChange, changeFile, replaceFile, writeText } from "./write-file.ts";

const CONTEXT_LENGTH = 400;

export const isReport = (path: string) => ["md", "markdown"].includes(extensionOf(path));
/** Whether a file is a report with sources. `path` is absolute. */
export const isAnnotated = (path: string) => isReport(path) && existsSync(citationsPathOf(path));

async function readReport(context: ToolContext, real: string, asNamed: string) {
  await fileStatus(context, real, asNamed);
  const bytes = await readFile(real);
  if (!isReport(real) || !isUtf8(bytes)) throw new Error(`${asNamed} is not Markdown in UTF-8`);
  const [, mark = "", source = ""] = /^(\uFEFF?)(.*)$/s.exec(bytes.toString()) ?? [];
  return { mark, source };
}

export async function recordRevision(
  context: ToolContext,
  real: string,
  rewritten?: readonly HighlightRange[],
): Promise<void> {
  const { source } = await readReport(context, real, real);
  const path = await reach(context, provenancePathOf(real));
  const next = nextProvenance((await unlessMissing(readFile(path, "utf8"))) ?? "", source, rewritten);
  if (next) await replaceFile(path, next);
}

export const annotateReport = defineTool({
  name: "annotate_report",
  description:
    "Attaches sources and reasoning to a Markdown report, in place of any before. The reader sees a source on clicking its [[number]](url), and an inference as a graph, from citation nodes to the conclusion, on clicking its [words](#inference:id).",
  input: EvidenceSchema.extend({ path: projectPathInput }),
  async run({ path, sources, inferences }, context) {
    const real = await reach(context, path);
    const { source } = await readReport(context, real, path);
    const citations = citationsOf(source, sources);
    const graphs = JSON.stringify(graphsOf(inferences, sources), undefined, 2);
    const files = new Map<string, string>();
    for (const inference of inferences) {
      const outcome = parseInferenceGraphs(graphs, String(inference.id));
      if (!outcome.ok)
        throw new Error(`Inference ${inference.id}: ${outcome.reason}. Ids are unique, and an edge joins two of them.`);
      const page = inferencePagePath(real, inference.id);
      const reference = parseInferenceReference(page);
      if (reference) files.set(reference.graphPath, graphs).set(page, inferencePage(inference));
    }
    await replaceFile(await reach(context, citationsPathOf(real)), JSON.stringify(citations));
    for (const [file, content] of files) await writeText(context, file, content);
    const unlinked = sources.filter(({ number }) => !citations.citation_anchors.some(({ id }) => id === number));
    const links = unlinked.map(({ number, url }) => `[[${number}]](${url})`).join(", ");
    const bare = bareLinks(source, sources, inferences).join(", ");
    const faults = [
      links && `the report does not hold ${links}`,
      bare &&
        `these links of the report lead to nothing that you gave: ${bare}. Attach all again with theirs, or mend the report`,
    ].filter(Boolean);
    return faults.length > 0 ? `Attached, but ${faults.join("; and ")}.` : "Attached.";
  },
});

const RewriteSchema = z.object({
  report_path: projectPathInput,
  start_byte: z.int().min(0),
  end_byte: z.int().min(1),
  source_sha256: z.string(),
  markdown: z.string().optional().describe("What replaces exactly that passage"),
});

async function cutReport(context: ToolContext, real: string, selection: z.infer<typeof RewriteSchema>) {
  const { start_byte, end_byte } = selection;
  const { mark, source } = await readReport(context, real, selection.report_path);
  if (sourceDigest(source) !== selection.source_sha256.toLowerCase()) {
    throw new Error("The report has changed since the passage was selected. Ask the person to select it again.");
  }
  const bytes = Buffer.from(source);
  const passage = bytes.subarray(start_byte, end_byte);
  if (end_byte > bytes.length || passage.length === 0 || !isUtf8(passage))
    throw new Error("These bytes are no passage of the report");
  return {
    mark,
    before: bytes.toString("utf8", 0, start_byte),
    passage: passage.toString(),
    after: bytes.toString("utf8", end_byte),
  };
}

export const rewriteReportSelection = defineTool({
  name: "rewrite_report_selection",
  description:
    "Answers a <deepresearch_rewrite_request>, with its path and selection. Call it first without markdown, to read the passage as it stands in the file; then with the new wording, which is marked for the person. Keep facts, citations and links, and every Markdown mark whose other half lies outside the passage.",
  input: RewriteSchema,
  async run(selection, context) {
    const real = await reach(context, selection.report_path);
    const read = await cutReport(context, real, selection);
    if (selection.markdown === undefined) {
      const [before, after] = [read.before.slice(-CONTEXT_LENGTH), read.after.slice(0, CONTEXT_LENGTH)];
      return JSON.stringify({ before, passage: read.passage, after });
    }
    await allowChange(context, real);
    // The file may have changed while the person was asked.
    const { mark, before, passage, after } = await cutReport(context, real, selection);
    const usesCrlf = [before, passage, after].some((text) => text.includes("\r\n"));
    const markdown = usesCrlf ? selection.markdown.replace(/\r?\n/g, "\r\n") : selection.markdown;
    const source = before + markdown + after;
    await changeFile(context, real, mark + source);
    const end = selection.start_byte + Buffer.byteLength(markdown);
    await recordRevision(context, real, highlightRanges(source, selection.start_byte, end));
    context.reply.add({ type: "send_file_ready", paths: [real] });
    return "Rewritten and delivered.";
  },
});
