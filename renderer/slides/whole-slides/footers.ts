import type { SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import { api, type EditorState } from "../editor/index.ts";

type HeaderFooter = SlidesResult<"getHeaderFooter">;

export function hasFooters({ date, footer, slideNum }: HeaderFooter): boolean {
  return slideNum || date !== null || footer !== null;
}

/**
 * The footer of a slide that is inserted after `last`. It is that of the slide before, except for the first one, which
 * often has none.
 */
export function footersAfter({ slides }: EditorState, last: number): Promise<HeaderFooter> {
  return api.getHeaderFooter(last === 0 && slides.length > 1 ? 1 : last);
}
