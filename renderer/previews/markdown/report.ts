import { parseReportCitations, parseReportProvenance, verifiedHighlights } from "../../../shared/reports/index.ts";
import { CHAT_DIALECT, withHeaderAsCode } from "../../rich-content/index.ts";
import { attachInferencePunctuation, citationAnchorLinks } from "./citations/links.ts";
import { nameHeadings } from "./headings.ts";
import { annotateReport } from "./rewrite/annotate.ts";
import { buildReportSourceMap } from "./rewrite/source-map.ts";

export type Report = ReturnType<typeof prepareReport>;

/** Plain Markdown is handled as a report without companion files. It has no `citations`, and no `map` for rewriting. */
export function prepareReport(
  source: string,
  provenanceText = "",
  citationsText = "",
  parsed = CHAT_DIALECT.parse(withHeaderAsCode(source)),
) {
  const provenance = parseReportProvenance(provenanceText);
  const citations = parseReportCitations(citationsText);
  const map = provenance && buildReportSourceMap(source, parsed);
  if (citations) citationAnchorLinks(parsed, citations.citation_anchors);
  const tree = CHAT_DIALECT.toHtmlTree(parsed);
  if (map) annotateReport(tree, map, verifiedHighlights(source, provenance));
  attachInferencePunctuation(tree);
  return { tree, headings: nameHeadings(tree), citations, map };
}
