import type { ContentBlock } from "../../../shared/conversation/index.ts";
import { REWRITE_INSTRUCTIONS, type RewriteAction } from "../../../shared/reports/index.ts";
import styles from "./bubble.module.css";
import { t } from "./texts.ts";

const ACTIONS = Object.keys(REWRITE_INSTRUCTIONS) as RewriteAction[];

interface SelectionRewrite {
  readonly selectedText: string;
  readonly action: RewriteAction;
}

/** Recognises a request to rewrite a passage. It is shown as the quoted passage, an empty line, and the instruction. */
export function parseSelectionRewrite(blocks: readonly ContentBlock[] = []): SelectionRewrite | undefined {
  const shown = blocks.filter((block) => block.type === "text").find(({ displayOnly }) => displayOnly);
  const lines = shown?.text.split(/\r\n?|\n/) ?? [];
  const gap = lines.lastIndexOf("");
  const quoted = lines.slice(0, gap);
  const instruction = lines
    .slice(gap + 1)
    .join("\n")
    .trim();
  const action = ACTIONS.find((one) => REWRITE_INSTRUCTIONS[one] === instruction);
  if (gap < 1 || !quoted.every((line) => line.startsWith("> ")) || !action) return undefined;
  return { selectedText: quoted.map((line) => line.slice(2)).join("\n"), action };
}

export function QuotedRewrite({ rewrite: { selectedText, action } }: { readonly rewrite: SelectionRewrite }) {
  return (
    <>
      <blockquote className={styles.quoted}>{selectedText}</blockquote>
      {t[action]()}
    </>
  );
}
