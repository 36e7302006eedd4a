/** Graphs that lead from a report's sources to one of its conclusions. */
import { z } from "zod";
import { isRecord, parsedJson } from "../index.ts";

/** Larger graphs are refused before their layout is computed. */
export const GRAPH_LIMITS = { graphs: 200, nodes: 100, edges: 300 };

export const NODE_TYPES = ["citation_node", "intermediate_node", "conclusion_node", "programmer_node"] as const;

const id = z.union([z.string().min(1), z.number()]).transform(String);
const words = z.string().catch("");

const NodeSchema = z.object({ id, type: z.enum(NODE_TYPES), label: words, url: words, source: words, title: words });
export type InferenceNode = z.infer<typeof NodeSchema>;

const EdgeSchema = z.object({ id, source: id, target: id, label: words });
export type InferenceEdge = z.infer<typeof EdgeSchema>;

const FileSchema = z.object({ schema_version: z.literal(1), graphs: z.array(z.unknown()) });

export interface InferenceGraph {
  readonly inferenceId: string;
  readonly conclusion: string;
  readonly inference: string;
  readonly nodes: readonly InferenceNode[];
  readonly edges: readonly InferenceEdge[];
}

type Reason =
  | "invalid_json"
  | "unsupported_schema"
  | "too_many_graphs"
  | "graph_not_found"
  | "upstream_parse_error"
  | "invalid_graph"
  | "unsafe_graph_size"
  | "invalid_node"
  | "invalid_edge";

type Outcome = { readonly ok: true; readonly graph: InferenceGraph } | { readonly ok: false; readonly reason: Reason };

const refused = (reason: Reason): Outcome => ({ ok: false, reason });
const idsOf = (all: readonly { id: string }[]) => new Set(all.map((one) => one.id));

export function parseInferenceGraphs(text: string, inferenceId: string): Outcome {
  const json = parsedJson(text);
  if (json === undefined) return refused("invalid_json");
  const graphs = FileSchema.safeParse(json).data?.graphs;
  if (!graphs) return refused("unsupported_schema");
  if (graphs.length > GRAPH_LIMITS.graphs) return refused("too_many_graphs");
  const record = graphs.filter(isRecord).find((one) => id.safeParse(one.inference_id).data === inferenceId);
  if (!record) return refused("graph_not_found");
  if (words.parse(record.parse_error)) return refused("upstream_parse_error");
  if (!Array.isArray(record.nodes) || !Array.isArray(record.edges)) return refused("invalid_graph");
  if (
    record.nodes.length === 0 ||
    record.nodes.length > GRAPH_LIMITS.nodes ||
    record.edges.length > GRAPH_LIMITS.edges
  ) {
    return refused("unsafe_graph_size");
  }
  const nodes = z.array(NodeSchema).safeParse(record.nodes).data;
  const known = idsOf(nodes ?? []);
  if (!nodes || known.size < nodes.length) return refused("invalid_node");
  const edges = z.array(EdgeSchema).safeParse(record.edges).data;
  const joins = ({ source, target }: InferenceEdge) => source !== target && known.has(source) && known.has(target);
  if (!edges?.every(joins) || idsOf(edges).size < edges.length) return refused("invalid_edge");
  const [conclusion, inference] = [words.parse(record.conclusion), words.parse(record.inference)];
  return { ok: true, graph: { inferenceId, conclusion, inference, nodes, edges } };
}
