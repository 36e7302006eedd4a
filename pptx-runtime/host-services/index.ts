/** Provides fonts for measuring, and pictures in a form that pages can show. */
export { decodeInNode, nodePlatform, nodeScratch } from "./canvas/node-canvas.ts";
export { paintSmall, type SmallPicture } from "./canvas/small-pictures.ts";
export { type FontRegistryStats, fontRegistryStats, type PrivateFaceInfo } from "./fonts/private-faces.ts";
export { pictureColors } from "./media/picture-colors.ts";
export { NodeSlidesRenderResources } from "./render-resources.ts";
