/** Converts a slide and its elements to the nodes of a render tree. */
export { buildRenderSlide, type RenderSlideOptions } from "./build-slide.ts";
export { showsSlideNumber, withDateOf, withSlideNum } from "./substitutions.ts";
