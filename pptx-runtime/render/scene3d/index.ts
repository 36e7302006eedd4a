/** 3D scenes, reduced to what a flat canvas can paint. */
export { applyScene3D } from "./apply-scene.ts";
export { flatCameraMirror } from "./camera.ts";
