/** The document is asked for before all else, so that the main process opens it while the page's code still loads. */
import type { OpenResult, SlidesPageGlobals } from "../../../pptx-runtime/contract/index.ts";
import { api, installSlidesAdapter, RENDER_FIT_WIDTH_PX, runtime } from "../editor/index.ts";
import { followAppearance } from "./appearance.ts";

export type Opening =
  { readonly role: "audience" } | { readonly role: "editor"; readonly opened: OpenResult | undefined };

/** Nothing here waits for a frame: the view may be hidden. */
export async function openDocument(page: SlidesPageGlobals): Promise<Opening> {
  installSlidesAdapter(page);
  const { role } = await runtime.getRuntimeBootstrap();
  const opening = role === "editor" ? api.consumePendingOpen(RENDER_FIT_WIDTH_PX) : undefined;
  const [opened] = await Promise.all([opening, followAppearance()]);
  return role === "editor" ? { role, opened: opened ?? undefined } : { role };
}
