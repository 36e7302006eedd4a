/** Writes an agent's sources and reasoning to files beside its report. */
import { z } from "zod";
import { getOrCreate } from "../../shared/index.ts";
import { type CitationAnchor, GRAPH_LIMITS, NODE_TYPES, type ReportCitations } from "../../shared/reports/index.ts";

const SourceSchema = z.object({
  number: z.int().min(1),
  url: z.string().describe("As it stands in the report's links"),
  title: z.string(),
  source: z.string().optional().describe("The publisher, or the file's name"),
  snippet: z.string().optional().describe("The words of the source that bear the claim out"),
});
type Source = z.infer<typeof SourceSchema>;

const InferenceSchema = z.object({
  id: z.int().min(1),
  conclusion: z.string(),
  inference: z.string().describe("The reasoning, in a few sentences"),
  nodes: z
    .array(
      z.object({
        id: z.string().min(1),
        type: z.enum(NODE_TYPES).describe("programmer_node is a calculation"),
        label: z.string(),
        number: z.int().optional().describe("For a citation_node, that of its source"),
      }),
    )
    .min(1)
    .max(GRAPH_LIMITS.nodes),
  edges: z
    .array(z.object({ source: z.string(), target: z.string(), label: z.string().optional() }))
    .max(GRAPH_LIMITS.edges),
});
type Inference = z.infer<typeof InferenceSchema>;

export const EvidenceSchema = z.object({
  sources: z.array(SourceSchema),
  inferences: z.array(InferenceSchema).max(GRAPH_LIMITS.graphs).default([]),
});

const CITATION_LINK = /\[\\?\[(\d+)\\?\]\]\(/g;
const INFERENCE_LINK = /\]\(<?#inference:(\d+)/g;

/** The links to sources in a report, each with its source if there is one. */
function citationLinks(report: string, sources: readonly Source[]) {
  return [...report.matchAll(CITATION_LINK)].map(({ 0: opening, 1: digits, index }) => {
    const leadsTo = ({ url }: Source) =>
      [`${url})`, `<${url}>)`].some((rest) => report.startsWith(rest, index + opening.length));
    return { index, source: sources.find((one) => one.number === Number(digits) && leadsTo(one)) };
  });
}

/** The links to sources and conclusions for which the report has no entry, as they are written there. */
export function bareLinks(report: string, sources: readonly Source[], inferences: readonly Inference[]): string[] {
  const unsourced = citationLinks(report, sources).filter(({ source }) => !source);
  const marks = unsourced.map(({ index }) => /^[^)\n]*\)?/.exec(report.slice(index))?.[0] ?? "");
  const ids = [...report.matchAll(INFERENCE_LINK)].map(([, id]) => Number(id));
  const unexplained = ids.filter((id) => !inferences.some((one) => one.id === id));
  return [...new Set([...marks, ...unexplained.map((id) => `#inference:${id}`)])];
}

export function citationsOf(report: string, sources: readonly Source[]): ReportCitations {
  const counts = new Map<Source, { seen: number }>();
  const anchors: CitationAnchor[] = [];
  for (const { source } of citationLinks(report, sources)) {
    if (!source) continue;
    const occurrence = getOrCreate(counts, source, () => ({ seen: 0 })).seen++;
    anchors.push({
      id: source.number,
      reference_index: source.number,
      url: source.url,
      ordinal: anchors.length,
      occurrence,
    });
  }
  const citations = sources.map(({ number, ...rest }) => ({ id: number, ...rest }));
  return { schema_version: "1.1", citations, citation_anchors: anchors };
}

export function graphsOf(inferences: readonly Inference[], sources: readonly Source[]) {
  const graphs = inferences.map(({ id, nodes, edges, ...texts }) => ({
    inference_id: id,
    ...texts,
    nodes: nodes.map(({ number, ...node }) => {
      const { url, source, title } = sources.find((one) => one.number === number) ?? {};
      return { ...node, url, source, title };
    }),
    edges: edges.map((edge, index) => ({ id: `e${index}`, ...edge })),
  }));
  return { schema_version: 1, graphs };
}

const escaped = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** A page with the reasoning as text, for programs that don't draw the graph. */
export function inferencePage({ conclusion, inference, nodes }: Inference): string {
  return `<!doctype html>
<meta charset="utf-8">
<title>${escaped(conclusion)}</title>
<body style="max-width: 44em; margin: 2em auto; padding: 0 1em; font: 15px/1.7 sans-serif">
<h2>${escaped(conclusion)}</h2>
<p>${escaped(inference)}</p>
<ol>${nodes.map(({ label }) => `<li>${escaped(label)}</li>`).join("")}</ol>
`;
}
