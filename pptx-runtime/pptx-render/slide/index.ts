export { buildRenderSlide, type RenderSlideOptions } from "./build-slide.ts";
