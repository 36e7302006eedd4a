import type { Scene3DModel } from "../../file/index.ts";
import { emuToPx, type RenderExtrusion, type ShapeRenderNode, type Viewport } from "../tree/index.ts";
import { inPlaneRotationDeg, sceneCamera } from "./camera.ts";
import { shadedFaces, wireframeFaces } from "./faces.ts";
import { buildPrism } from "./prism.ts";
import { outlineRings } from "./rings.ts";

/** Applies a 3D scene to a node: it is rotated in its plane, or gets the faces of its extruded outline. */
export function applyScene3D(scene: Scene3DModel, node: ShapeRenderNode, viewport: Viewport): ShapeRenderNode {
  if (node.line) return node;
  const spin = inPlaneRotationDeg(scene);
  if (spin !== undefined) return { ...node, box: { ...node.box, rotationDeg: node.box.rotationDeg + spin } };
  const extrusion = buildExtrusion(scene, node, viewport);
  return extrusion ? { ...node, extrusion } : node;
}

function buildExtrusion(scene: Scene3DModel, node: ShapeRenderNode, { scale }: Viewport): RenderExtrusion | undefined {
  const { w, h } = node.box;
  const camera = sceneCamera(scene, w, h, scale);
  const rings = outlineRings(node);
  const depthPx = emuToPx(scene.extrusionEmu ?? 0, scale);
  if (!camera || rings.length === 0 || depthPx < 0) return undefined;
  const prism = buildPrism(rings, { w, h, depthPx, zPx: emuToPx(scene.zEmu ?? 0, scale) }, camera);
  if (scene.material === "legacyWireframe") return { faces: wireframeFaces(prism, camera, node), wireframe: true };
  return { faces: shadedFaces(prism, camera, scene, node) };
}
