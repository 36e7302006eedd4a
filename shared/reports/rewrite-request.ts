import { sourceDigest } from "./provenance.ts";

export type RewriteAction = "polish" | "expand" | "shorten";

/** The instructions as they are written in stored messages. */
export const REWRITE_INSTRUCTIONS = {
  polish: "润色",
  expand: "扩写",
  shorten: "缩写",
} as const satisfies Record<RewriteAction, string>;

/** A range of bytes in the report's file. The end is exclusive. */
export interface MappedSelection {
  readonly protocolVersion: 2;
  readonly startByte: number;
  readonly endByte: number;
  readonly selectedText: string;
}

/**
 * The text that the agent receives instead of the person's. `source` is the text in which they selected the passage.
 */
export function rewriteRequestText(
  reportPath: string,
  source: string,
  action: RewriteAction,
  selection: MappedSelection,
): string {
  const request = {
    report_path: reportPath,
    action,
    selection: {
      protocol_version: selection.protocolVersion,
      start_byte: selection.startByte,
      end_byte: selection.endByte,
      selected_text: selection.selectedText,
      source_sha256: sourceDigest(source),
    },
    instruction: "",
  };
  // Escaped, so that no text in the report can close the tag.
  const json = JSON.stringify(request).replaceAll("<", "\\u003c");
  return `<deepresearch_rewrite_request>\n${json}\n</deepresearch_rewrite_request>`;
}

/** The text that the person sees: the whole passage as a quotation, an empty line, and the instruction. */
export function shownRewrite(action: RewriteAction, selectedText: string): string {
  return `${selectedText.replace(/^/gm, "> ")}\n\n${REWRITE_INSTRUCTIONS[action]}`;
}
