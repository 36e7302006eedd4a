/** The one flat colour of a lit face. */
import { hexToRgb, rgbToHex, type Scene3DModel } from "../../file/index.ts";
import { rotToDeg } from "../tree/index.ts";
import { DEFAULT_RIG, LIGHT_RIGS, type LightRig, RIG_DIR_DEG } from "./light-rigs.ts";
import type { Material } from "./materials.ts";
import { cameraMatrix, dot, normalize, rotZ, transform, transpose, type Vector } from "./vectors.ts";

/** The scene's rig, turned into place. Its directions are unit vectors toward the lights. */
export function sceneLights({ lightRig, lightRot, lightDir }: Scene3DModel): LightRig {
  const { ambient, lights } = LIGHT_RIGS.get(lightRig) ?? DEFAULT_RIG;
  const turn = lightRot
    ? transpose(cameraMatrix(rotToDeg(lightRot.lat), rotToDeg(lightRot.lon), 0))
    : rotZ(RIG_DIR_DEG.get(lightDir) ?? 0);
  // A rig's axes lie a quarter turn from the shape's.
  const towardLight = ([x, y, z]: Vector) => normalize(transform(turn, [y, -x, -z]));
  return { ambient, lights: lights.map((light) => ({ ...light, direction: towardLight(light.direction) })) };
}

/** `normal` is the one that the lights see, `viewNormal` the one that the viewer sees. */
export function shade(color: string, normal: Vector, viewNormal: Vector, rig: LightRig, material: Material): string {
  const { rim = 1 } = material;
  const rimFactor = rim + (1 - rim) * Math.min(1, Math.abs(viewNormal[2]));
  const gloss = glossOf(viewNormal, rig, material);
  const base = hexToRgb(color);
  const channel = (index: 0 | 1 | 2) => {
    let factor = rig.ambient * material.ambient;
    for (const { direction, intensity, diffuse } of rig.lights) {
      if (diffuse) factor += Math.max(0, dot(normal, direction)) * intensity[index] * material.diffuse;
    }
    return base[index] * factor * rimFactor + gloss * 255;
  };
  return rgbToHex(channel(0), channel(1), channel(2)).toLowerCase();
}

function glossOf(viewNormal: Vector, { lights }: LightRig, { specular, shininess }: Material): number {
  return lights.reduce((sum, { direction: [x, y, z], intensity }) => {
    const halfway = normalize([x, y, z + 1]);
    return sum + Math.max(0, dot(viewNormal, halfway)) ** shininess * specular * Math.max(...intensity);
  }, 0);
}
