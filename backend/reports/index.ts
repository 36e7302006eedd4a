/** The sources and the reasoning of Markdown reports, and their revised passages. */
export { bareLinks, citationsOf, EvidenceSchema, graphsOf, inferencePage } from "./evidence.ts";
export { highlightRanges, nextProvenance } from "./revisions.ts";
