import { useEffect, useMemo, useRef, useState } from "react";
import { LruCache } from "../../../shared/index.ts";
import { CHAT_DIALECT, type Dialect } from "./dialect.ts";
import { READ_AT_ONCE } from "./effort.ts";
import { type Block, hasDefinitions, type Parsed, parseMarkdown } from "./parse.ts";
import { parseInWorker } from "./parse-in-worker.ts";

/**
 * The parsed texts of finished messages. A list only renders the visible ones, so messages are mounted repeatedly while
 * it scrolls.
 */
const finished = new LruCache<string, Parsed>(200);
/** Long texts that a worker has parsed. Undefined for those that can't be rendered. */
const readInThread = new LruCache<string, Promise<Parsed | undefined>>(20);

/**
 * Matches the first row of a table at the end of a text. Until the line below it is complete, it would be shown as text
 * with bars.
 */
const TABLE_BEGUN = /(?<![^\n])(?<!\|[^\n]*\n) {0,3}\|[^\n]*(\n[ \t|:-]*)?$/;

function readLong(text: string): Promise<Parsed | undefined> {
  return readInThread.getOrCreate(text, async () => {
    const tree = await parseInWorker(text);
    return tree && parseMarkdown(text, { ...CHAT_DIALECT, parse: () => tree });
  });
}

/** Undefined for a text that is shown as it was written, either permanently or until a worker has parsed it. */
export function useBlocks(
  text: string,
  isStreaming = false,
  dialect: Dialect = CHAT_DIALECT,
): readonly Block[] | undefined {
  const streamed = useRef<Parsed>(undefined);
  const [apart, setApart] = useState<Parsed>();
  const parsed = useMemo(() => {
    // An HTML element can span any number of blocks, so the text can't be parsed in parts.
    if (dialect !== CHAT_DIALECT) return text.length > READ_AT_ONCE ? undefined : parseMarkdown(text, dialect);
    const earlier = streamed.current;
    const known = isStreaming ? undefined : finished.get(text);
    if (known) return known;
    const from =
      (isStreaming || !hasDefinitions(text)) && earlier && text.startsWith(earlier.settled) ? earlier : undefined;
    if (text.length - (from?.settled.length ?? 0) > READ_AT_ONCE) return undefined;
    const next = parseMarkdown(isStreaming ? text.replace(TABLE_BEGUN, "") : text, dialect, from);
    if (!isStreaming) finished.set(text, next);
    streamed.current = isStreaming ? next : undefined;
    return next;
  }, [text, isStreaming, dialect]);
  const isLeft = !parsed && !isStreaming && dialect === CHAT_DIALECT;
  useEffect(() => {
    if (!isLeft) return;
    let isWanted = true;
    void readLong(text).then((read) => isWanted && setApart(read));
    return () => {
      isWanted = false;
      setApart(undefined);
    };
  }, [text, isLeft]);
  return (parsed ?? (isLeft ? apart : undefined))?.blocks;
}
