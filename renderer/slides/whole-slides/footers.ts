import type { SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import { api, type EditorState } from "../editor/index.ts";

type HeaderFooter = SlidesResult<"getHeaderFooter">;

export function hasFooters({ date, footer, slideNum }: HeaderFooter): boolean {
  return slideNum || date !== null || footer !== null;
}

/** A slide that is inserted after `last` shows the same at its foot as the others. The first often goes without. */
export function footersAfter({ slides }: EditorState, last: number): Promise<HeaderFooter> {
  return api.getHeaderFooter(last === 0 && slides.length > 1 ? 1 : last);
}
