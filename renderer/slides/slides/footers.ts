import type { SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import { api, type EditorState, inOneStep } from "../editor/index.ts";

export function hasFooters({ date, footer, slideNum }: SlidesResult<"getHeaderFooter">): boolean {
  return slideNum || date !== null || footer !== null;
}

/**
 * The slide that is inserted after `last` shows the same at its foot as the others. The first often goes without.
 * Everything on the slide gets new ids with that, so `insert` adds them before anybody can select or type in it.
 */
export async function withFooters(
  { slides }: EditorState,
  last: number,
  insert: (addFooters?: () => Promise<unknown>) => Promise<void>,
): Promise<void> {
  const footers = await api.getHeaderFooter(last === 0 && slides.length > 1 ? 1 : last);
  if (!hasFooters(footers)) return insert();
  await inOneStep(() => insert(() => api.setHeaderFooter({ slideIndices: [last + 1], ...footers })));
}
