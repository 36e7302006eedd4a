/** The revision of a report, and the passages that the last rewrite has changed. */
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { z } from "zod";
import { parsedJson } from "../index.ts";

const MAX_PROVENANCE_BYTES = 256 * 1024;
export const MAX_HIGHLIGHT_RANGES = 1000;

const UnitKindSchema = z.enum(["heading", "paragraph", "list_item"]);
export type UnitKind = z.infer<typeof UnitKindSchema>;

export interface HighlightRange {
  readonly startByte: number;
  readonly endByte: number;
  readonly unitType: UnitKind;
}

export interface RewriteHighlights {
  readonly revisionId: string;
  readonly offsetUnit: "utf8_byte";
  /** The ranges in ascending order, without overlaps. */
  readonly ranges: readonly HighlightRange[];
}

export interface ReportProvenance {
  readonly documentId: string;
  readonly revisionId: string;
  readonly contentSha256: string;
  readonly rewriteHighlights: RewriteHighlights | undefined;
}

const HighlightsSchema = z.object({
  revision_id: z.string(),
  offset_unit: z.literal("utf8_byte"),
  ranges: z
    .array(z.object({ start_byte: z.int(), end_byte: z.int(), unit_type: UnitKindSchema }))
    .max(MAX_HIGHLIGHT_RANGES)
    .refine((all) =>
      all.every((one, at) => one.start_byte >= (all[at - 1]?.end_byte ?? 0) && one.end_byte > one.start_byte),
    ),
});

function parseRewriteHighlights(value: unknown, revisionId: string): RewriteHighlights | undefined {
  const { data } = HighlightsSchema.safeParse(value);
  if (data?.revision_id !== revisionId) return undefined;
  const ranges = data.ranges.map((one) => ({
    startByte: one.start_byte,
    endByte: one.end_byte,
    unitType: one.unit_type,
  }));
  return { revisionId, offsetUnit: data.offset_unit, ranges };
}

const ProvenanceSchema = z.object({
  document_id: z.string().regex(/^doc_[\w-]{1,128}$/),
  revision_id: z.string().regex(/^rev_[\w-]{1,128}$/),
  content_sha256: z.string().regex(/^[\da-f]{64}$/i),
  rewrite_highlights: z.unknown().optional(),
});

export function parseReportProvenance(text: string): ReportProvenance | undefined {
  if (utf8ToBytes(text).length > MAX_PROVENANCE_BYTES) return undefined;
  const { data } = ProvenanceSchema.safeParse(parsedJson(text));
  return (
    data && {
      documentId: data.document_id,
      revisionId: data.revision_id,
      contentSha256: data.content_sha256,
      rewriteHighlights: parseRewriteHighlights(data.rewrite_highlights, data.revision_id),
    }
  );
}

/** Digests and offsets refer to the text in UTF-8, without a byte order mark. */
export function sourceDigest(source: string): string {
  return bytesToHex(sha256(utf8ToBytes(source)));
}

/** The highlighted ranges. Empty if `source` isn't the revision for which they were recorded. */
export function verifiedHighlights(source: string, provenance: ReportProvenance): readonly HighlightRange[] {
  const ranges = provenance.rewriteHighlights?.ranges ?? [];
  const last = ranges.at(-1);
  if (!last || last.endByte > utf8ToBytes(source).length) return [];
  return sourceDigest(source) === provenance.contentSha256.toLowerCase() ? ranges : [];
}
