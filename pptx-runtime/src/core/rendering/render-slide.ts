/** Renders slides with the host's fonts and pictures. */
import { compact } from "../../../../shared/index.ts";
import { type OpenedPptx, type SlideModel, slideDurableId } from "../../../pptx-engine/index.ts";
import { buildRenderSlide } from "../../../pptx-render/index.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import type { DocumentSession } from "../session/records.ts";
import type { Workspace } from "../session/workspace.ts";
import type { WorkspaceRenderSlide } from "./render-cache.ts";

/** A master or a layout has no `slideNo`. */
export type SlideRenderer = (opened: OpenedPptx, slide: SlideModel, slideNo?: number) => WorkspaceRenderSlide;

/** Past the cache. The fonts that the text needs are kept for the document until it closes. */
export function slideRenderer({ settings }: Workspace, fitWidthPx: number, documentId: string): SlideRenderer {
  const resources = settings.renderResources;
  return (opened, slide, slideNo) => {
    const metrics = resources?.metrics(opened, documentId);
    const media = resources?.media(opened, slide.path);
    const options = compact({ fitWidthPx, slideNo, metrics, media });
    return { ...buildRenderSlide(slide, opened.deck.size, options), slideId: slideDurableId(slide) };
  };
}

export function cachedSlide(
  workspace: Workspace,
  { state, renderCache, documentId }: DocumentSession,
  fitWidthPx: number,
  index: number,
): WorkspaceRenderSlide {
  const slide = slideAt(state.opened, index);
  if (!slide) throw new SlidesWorkspaceError("SLIDE_NOT_FOUND", "The slide does not exist");
  const render = slideRenderer(workspace, fitWidthPx, documentId);
  return renderCache.slide(fitWidthPx, index, () => render(state.opened, slide, index + 1));
}

export function cachedSlides(workspace: Workspace, document: DocumentSession, fitWidthPx: number) {
  return document.state.opened.deck.slides.map((_, index) => cachedSlide(workspace, document, fitWidthPx, index));
}

/** Absent unless `index` is the position of a slide. */
export function slideAt({ deck }: OpenedPptx, index: unknown): SlideModel | undefined {
  return typeof index === "number" ? deck.slides[index] : undefined;
}
