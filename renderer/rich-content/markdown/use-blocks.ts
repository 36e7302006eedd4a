import { useMemo, useRef } from "react";
import { LruCache } from "../../../shared/index.ts";
import { CHAT_DIALECT, type Dialect } from "./dialect.ts";
import { type Block, hasDefinitions, type Parsed, parseMarkdown } from "./parse.ts";

/** A list draws only what is visible, so messages come and go as it scrolls. */
const finished = new LruCache<string, Parsed>(200);

/** The first row of a table, which is one only from the end of the line below it on. Until then it is text with bars. */
const TABLE_BEGUN = /(?<![^\n])(?<!\|[^\n]*\n) {0,3}\|[^\n]*(\n[ \t|:-]*)?$/;

export function useBlocks(text: string, isStreaming = false, dialect: Dialect = CHAT_DIALECT): readonly Block[] {
  const streamed = useRef<Parsed>(undefined);
  return useMemo(() => {
    // A raw element may span any number of blocks.
    if (dialect !== CHAT_DIALECT) return parseMarkdown(text, dialect).blocks;
    const earlier = streamed.current;
    const parsed = isStreaming
      ? parseMarkdown(text.replace(TABLE_BEGUN, ""), dialect, earlier)
      : finished.getOrCreate(text, () => parseMarkdown(text, dialect, hasDefinitions(text) ? undefined : earlier));
    streamed.current = isStreaming ? parsed : undefined;
    return parsed.blocks;
  }, [text, isStreaming, dialect]);
}
