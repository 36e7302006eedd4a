/** Finds texts that a change has made worse, although each of them may look right by itself. */
import type { RenderSlide } from "../../render/index.ts";
import { rewrappedTextIssues } from "./rewrapped-texts.ts";
import { shrunkTextIssues } from "./shrunk-texts.ts";

export function changedTextIssues(before: RenderSlide, after: RenderSlide): string[] {
  return [...shrunkTextIssues(before, after), ...rewrappedTextIssues(before, after)];
}
