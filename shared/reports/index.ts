/**
 * The files beside a Markdown report, and the addressing of its passages. The backend writes the files, and previews
 * read them.
 */
export {
  type CitationAnchor,
  CitationSourceSchema,
  parseReportCitations,
  type ReportCitations,
  sourceTitlesOf,
} from "./citations.ts";
export {
  citationsPathOf,
  inferencePagePath,
  isReportRecord,
  parseInferenceReference,
  provenancePathOf,
} from "./companions.ts";
export {
  GRAPH_LIMITS,
  type InferenceEdge,
  type InferenceGraph,
  type InferenceNode,
  NODE_TYPES,
  parseInferenceGraphs,
} from "./inference-graphs.ts";
export {
  type HighlightRange,
  MAX_HIGHLIGHT_RANGES,
  parseReportProvenance,
  type ReportProvenance,
  sourceDigest,
  type UnitKind,
  verifiedHighlights,
} from "./provenance.ts";
export {
  type MappedSelection,
  REWRITE_INSTRUCTIONS,
  type RewriteAction,
  rewriteRequestText,
  shownRewrite,
} from "./rewrite-request.ts";
