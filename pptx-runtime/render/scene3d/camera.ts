/** The cameras of 3D scenes. Some only rotate or mirror the box. */
import type { Point } from "../../../ooxml/drawing/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { Scene3DModel } from "../../file/index.ts";
import { rotToDeg } from "../tree/index.ts";
import { CAMERA_PRESETS, type CameraPreset } from "./camera-presets.ts";
import { cameraMatrix, centroid, dot, transform, type Vector } from "./vectors.ts";

const PX_PER_MM100 = 96 / 2540;
const ANGLE_TOLERANCE_DEG = 0.5;

export interface Camera {
  /** Whether the lights stay in place when the shape is rotated. With other cameras, they are rotated with it. */
  readonly legacy: boolean;
  /** Converts from shape space, whose origin is the centre of the box, to view space. */
  turn(vector: Vector): Vector;
  /** Converts from view space to box pixels. */
  project(vertex: Vector): Point;
  /** Whether a face, given in view space, shows its outer side. */
  sees(vertices: readonly Vector[], normal: Vector): boolean;
}

/** The camera of a scene. Undefined for an unknown preset. */
export function sceneCamera(scene: Scene3DModel, w: number, h: number, scale: number): Camera | undefined {
  const preset = CAMERA_PRESETS.get(scene.cameraPreset);
  if (!preset) return undefined;
  const { lat, lon, rev } = sceneAngles(scene, preset);
  const matrix = cameraMatrix(lat, lon, rev);
  return {
    legacy: preset.skewAmount > 0 || scene.cameraPreset.startsWith("legacy"),
    turn: (vector) => transform(matrix, vector),
    ...(preset.parallel ? parallelProjection(preset, w, h) : perspectiveProjection(preset, w, h, scale)),
  };
}

/** The clockwise rotation of a scene that only rotates the shape in its own plane. */
export function inPlaneRotationDeg(scene: Scene3DModel): number | undefined {
  const preset = CAMERA_PRESETS.get(scene.cameraPreset);
  if (!preset || hasDepth(scene)) return undefined;
  const { lat, lon, rev } = sceneAngles(scene, preset);
  return isNear(lat, 0) && isNear(lon, 0) ? 0 - rev : undefined;
}

interface CameraMirror {
  flipH: boolean;
  flipV: boolean;
  rotationDeg: number;
}

/** The mirroring and rotation of a scene that shows the shape straight from the front or the back. */
export function flatCameraMirror(scene: Scene3DModel): CameraMirror | undefined {
  const preset = CAMERA_PRESETS.get(scene.cameraPreset);
  if (!preset?.parallel || preset.skewAmount !== 0 || hasDepth(scene)) return undefined;
  const { lat, lon, rev } = sceneAngles(scene, preset);
  const [flipH, flipV] = [isNear(lon, 180), isNear(lat, 180)];
  const square = (flipH || isNear(lon, 0)) && (flipV || isNear(lat, 0));
  return square && (flipH || flipV || rev !== 0) ? { flipH, flipV, rotationDeg: 0 - rev } : undefined;
}

function sceneAngles({ cameraRot }: Scene3DModel, { rx, ry, rz }: CameraPreset) {
  if (!cameraRot) return { lat: rx, lon: ry, rev: rz };
  return { lat: rotToDeg(cameraRot.lat), lon: rotToDeg(cameraRot.lon), rev: rotToDeg(cameraRot.rev) };
}

function hasDepth({ extrusionEmu = 0, zEmu = 0 }: Scene3DModel): boolean {
  return extrusionEmu > 0 || zEmu !== 0;
}

function isNear(deg: number, target: number): boolean {
  const apart = Math.abs(deg - target) % 360;
  return Math.min(apart, 360 - apart) <= ANGLE_TOLERANCE_DEG;
}

type Projection = Pick<Camera, "project" | "sees">;

function parallelProjection({ skewAmount, skewAngle }: CameraPreset, w: number, h: number): Projection {
  // The angle is measured from the left, so that the depth of a "Right" preset is visible on the right.
  const skewX = -(skewAmount / 100) * Math.cos(skewAngle * RADIANS_PER_DEGREE);
  const skewY = (skewAmount / 100) * Math.sin(skewAngle * RADIANS_PER_DEGREE);
  return {
    project: ([x, y, z]) => [x - z * skewX + w / 2, y - z * skewY + h / 2],
    // A wall that is seen edge-on must not become visible because of rounding errors.
    sees: (_, normal) => dot(normal, [skewX, skewY, 1]) > 1e-9,
  };
}

/** The eye's distance scales with the slide, so that a thumbnail shows the same picture as a full view. */
function perspectiveProjection({ ox, oy, vx, vy, vz }: CameraPreset, w: number, h: number, scale: number): Projection {
  const unit = PX_PER_MM100 * scale;
  const [eyeX, eyeY, eyeZ] = [ox * w + vx * unit, oy * h + vy * unit, vz * unit];
  return {
    project: ([x, y, z]) => {
      const magnification = eyeZ / Math.max(eyeZ - z, 1);
      return [eyeX + (x - eyeX) * magnification + w / 2, eyeY + (y - eyeY) * magnification + h / 2];
    },
    sees: (vertices, normal) => {
      const [x, y, z] = centroid(vertices);
      return dot(normal, [eyeX - x, eyeY - y, eyeZ - z]) > 0;
    },
  };
}
