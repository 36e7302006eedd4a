/** The document is asked for before all else, so that the main process opens it while the page's code still loads. */
import type { OpenResult, RenderSlide, SlidesPageGlobals } from "../../../pptx-runtime/contract/index.ts";
import { api, installSlidesAdapter, RENDER_FIT_WIDTH_PX, runtime } from "../editor/index.ts";
import { followAppearance } from "./appearance.ts";

export type Opening =
  { readonly role: "audience" } | { readonly role: "editor"; readonly opened: OpenResult | undefined };

/**
 * Opens the document. `see` gets the first slide, which comes before the others are drawn. Nothing here waits for a
 * frame, since the view may be hidden.
 */
export async function openDocument(page: SlidesPageGlobals, see: (first: RenderSlide) => void): Promise<Opening> {
  installSlidesAdapter(page);
  // The main process sends the first slide unasked, once the file is open.
  const stop = api.onSlidesSent((message) => {
    if (message.kind !== "slides" || !message.sent[0]) return;
    stop();
    see(message.sent[0].slide);
  });
  const { role } = await runtime.getRuntimeBootstrap();
  if (role === "audience") stop();
  const opening = role === "editor" ? api.consumePendingOpen(RENDER_FIT_WIDTH_PX) : undefined;
  const [opened] = await Promise.all([opening, followAppearance()]);
  return role === "editor" ? { role, opened: opened ?? undefined } : { role };
}
