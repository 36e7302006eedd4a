import { compact } from "../../../shared/index.ts";
import type { PictureElement, Scene3DModel } from "../../file/index.ts";
import { flatCameraMirror } from "../scene3d/index.ts";
import { emuToPx, imageEffects, type PictureRenderNode, type RenderBox } from "../tree/index.ts";
import { type NodeContext, nodeBase, nodeEffects, visibleFill } from "./node-context.ts";
import { pictureClip } from "./outline.ts";

export function buildPicture(picture: PictureElement, box: RenderBox, context: NodeContext): PictureRenderNode {
  const { viewport, media } = context;
  const { mediaRef, fill, softEdge, srcRect } = picture;
  const dataUrl = picture.dataUrl || (mediaRef ? media?.(mediaRef) : undefined);
  return compact<PictureRenderNode>({
    type: "picture",
    ...nodeBase(picture.id, mirroredBox(box, picture.scene3d)),
    dataUrl,
    clip: pictureClip(picture, box),
    srcRect: srcRect && { ...srcRect },
    opacity: picture.opacity,
    softEdgePx: softEdge ? emuToPx(softEdge, viewport.scale) : undefined,
    media: picture.media?.kind,
    name: picture.name,
    descr: picture.descr,
    fill: visibleFill(fill, context),
    ...imageEffects(picture),
    ...nodeEffects(picture, viewport),
  });
}

/** Of a 3D scene, a picture shows only what amounts to mirroring and turning it. */
function mirroredBox(box: RenderBox, scene: Scene3DModel | undefined): RenderBox {
  const mirror = scene && flatCameraMirror(scene);
  if (!mirror) return box;
  return {
    ...box,
    flipH: box.flipH !== mirror.flipH,
    flipV: box.flipV !== mirror.flipV,
    rotationDeg: box.rotationDeg + mirror.rotationDeg,
  };
}
