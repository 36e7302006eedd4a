import { parse } from "node:path";
import { refuse } from "../../base/index.ts";

/** Converts the HTML of a deck to a presentation, from the drawing instructions that a browser has recorded. */
export async function deckOfPages(drawn: File): Promise<File> {
  const pages: unknown = await new Response(drawn).json().catch(() => refuse("INVALID_REQUEST"));
  const [{ buildMeasuredPptx }, { MAX_BLANK_SLIDE_COUNT }] = await Promise.all([
    import("../../../pptx-runtime/authoring/index.ts"),
    import("../../../pptx-runtime/file/index.ts"),
  ]);
  if (!Array.isArray(pages) || pages.length === 0 || pages.length > MAX_BLANK_SLIDE_COUNT) refuse("INVALID_REQUEST");
  const bytes = await buildMeasuredPptx(pages);
  return new File([new Uint8Array(bytes)], `${parse(drawn.name).name}.pptx`);
}
