import type { ContentBlock } from "../../../shared/conversation/index.ts";

const INSTRUCTIONS = ["润色", "扩写", "缩写"];

interface SelectionRewrite {
  readonly selectedText: string;
  readonly instruction: string;
}

/** A request to rewrite a passage is shown as that passage, quoted, an empty line, and what is to be done. */
export function parseSelectionRewrite(blocks: readonly ContentBlock[] = []): SelectionRewrite | undefined {
  const shown = blocks.filter((block) => block.type === "text").find(({ displayOnly }) => displayOnly);
  const lines = shown?.text.split(/\r\n?|\n/) ?? [];
  const gap = lines.lastIndexOf("");
  const quoted = lines.slice(0, gap);
  const instruction = lines
    .slice(gap + 1)
    .join("\n")
    .trim();
  if (gap < 1 || !quoted.every((line) => line.startsWith("> ")) || !INSTRUCTIONS.includes(instruction))
    return undefined;
  return { selectedText: quoted.map((line) => line.slice(2)).join("\n"), instruction };
}
