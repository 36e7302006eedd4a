import { z } from "zod";
import { parsedJson } from "../index.ts";

const AnchorSchema = z.object({
  /** The id of the anchor's entry in `citations`. */
  id: z.number(),
  /** The number that is shown in the text. */
  reference_index: z.number(),
  url: z.string(),
  /** The position among all anchors of the report. */
  ordinal: z.number(),
  /** The position among the anchors with the same number and address, from 0. */
  occurrence: z.number(),
});
export type CitationAnchor = z.infer<typeof AnchorSchema>;

/** The fields of an entry in `citations` that readers see. */
export const CitationSourceSchema = z.object({
  id: z.number(),
  title: z.string().nullish(),
  source: z.string().nullish(),
  snippet: z.string().nullish(),
});

const CitationsSchema = z.object({
  schema_version: z.literal("1.1"),
  citations: z.array(z.unknown()),
  citation_anchors: z
    .array(z.unknown())
    .transform((all) => all.flatMap((one) => AnchorSchema.safeParse(one).data ?? [])),
});
export type ReportCitations = z.infer<typeof CitationsSchema>;

/** The titles of the sources by their addresses. */
export function sourceTitlesOf({ citations, citation_anchors }: ReportCitations): ReadonlyMap<string, string> {
  const titles = new Map(
    citations.flatMap((one) => {
      const { id, title } = CitationSourceSchema.safeParse(one).data ?? {};
      return id !== undefined && title ? [[id, title] as const] : [];
    }),
  );
  return new Map(citation_anchors.flatMap(({ id, url }) => (titles.has(id) ? [[url, titles.get(id) ?? ""]] : [])));
}

export function parseReportCitations(text: string): ReportCitations | undefined {
  return CitationsSchema.safeParse(parsedJson(text)).data;
}
