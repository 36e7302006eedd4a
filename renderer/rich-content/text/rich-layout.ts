import { type RichBlock, RichFenceSchema } from "../blocks/records.ts";
import { parseJson } from "./json.ts";

export const RICH_FENCE = "```cc_rich";

interface RichPlacement {
  /** Into the text without its fences. */
  readonly contentOffset: number;
  readonly blocks: readonly RichBlock[];
}

/** Takes the blocks out of a text. An id counts where it stands first. */
export function extractRichBlocks(text: string): { cleanText: string; placements: RichPlacement[] } {
  const placements: RichPlacement[] = [];
  const seen = new Set<string>();
  let removed = 0;
  const cleanText = text.replace(/```cc_rich\s*\n([\s\S]*?)\n[ \t]*```/g, (fence, body: string, start: number) => {
    const stated = RichFenceSchema.safeParse(parseJson(body)).data?.blocks ?? [];
    const blocks = stated.filter(({ id }) => !seen.has(id) && seen.add(id));
    if (blocks.length > 0) placements.push({ contentOffset: start - removed, blocks });
    removed += fence.length;
    return "";
  });
  return { cleanText, placements };
}
