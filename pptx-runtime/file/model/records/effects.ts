/** Effects of shapes, pictures and runs. Lengths are EMU. */

export interface GlowModel {
  color: string;
  radius: number;
}

export interface ReflectionModel {
  blurRad: number;
  /** Opacity at the start, as a fraction. */
  startA: number;
  /** The end of the reflection, as a fraction. */
  endPos: number;
  dist: number;
}

export interface ShadowModel {
  color: string;
  blurRad: number;
  dist: number;
  dirDeg: number;
  inner?: boolean;
  /** The scale, where 1 is 100 %. */
  sx?: number;
  sy?: number;
  /** The skew in degrees, if it isn't 0. */
  kxDeg?: number;
  kyDeg?: number;
  algn?: string;
}

/** A rotation: latitude, longitude and revolution in 60000ths of a degree. */
export interface Rotation3D {
  lat: number;
  lon: number;
  rev: number;
}

export interface Scene3DModel {
  cameraPreset: string;
  cameraRot?: Rotation3D;
  lightRig?: string;
  lightDir?: string;
  lightRot?: Rotation3D;
  extrusionEmu?: number;
  zEmu?: number;
  extrusionColor?: string;
  material?: string;
}
