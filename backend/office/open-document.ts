import type { AgentToolDef } from "../../ai-core/index.ts";

/** What a turn has open in an editor, if anything, and the tools that work on it. */
export interface OpenDocument {
  readonly fileName: string | undefined;
  readonly tools: readonly AgentToolDef[];
}
