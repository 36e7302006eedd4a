/** Converts 3D scenes to what can be painted on a flat canvas. */
export { applyScene3D } from "./apply-scene.ts";
export { flatCameraMirror } from "./camera.ts";
