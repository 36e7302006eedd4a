/** The preset cameras of DrawingML. */

export interface CameraPreset {
  /** Whether the projection is parallel. Otherwise it is in perspective. */
  readonly parallel: boolean;
  /** Latitude, longitude and revolution in degrees. */
  readonly rx: number;
  readonly ry: number;
  readonly rz: number;
  /** The origin of the projection, in fractions of the box from its centre. */
  readonly ox: number;
  readonly oy: number;
  /** Percent. */
  readonly skewAmount: number;
  readonly skewAngle: number;
  /** The eye, in hundredths of a millimetre. */
  readonly vx: number;
  readonly vy: number;
  readonly vz: number;
}

const FRONT: CameraPreset = {
  parallel: true,
  rx: 0,
  ry: 0,
  rz: 0,
  ox: 0,
  oy: 0,
  skewAmount: 0,
  skewAngle: 0,
  vx: 0,
  vy: 0,
  vz: 0,
};
const LEGACY_PERSPECTIVE: CameraPreset = { ...FRONT, parallel: false, vz: 25000 };
/** How far the eye of a legacy perspective moves for each box size of its origin. */
const LEGACY_EYE_SHIFT = 6944;

function isometric(rx: number, ry: number, rz: number): CameraPreset {
  return { ...FRONT, rx, ry, rz };
}

function perspective(rx: number, ry: number, rz: number, vz: number): CameraPreset {
  return { ...FRONT, parallel: false, rx, ry, rz, vz };
}

const TURNED_CAMERAS = {
  orthographicFront: FRONT,
  legacyObliqueFront: FRONT,
  legacyPerspectiveFront: LEGACY_PERSPECTIVE,
  isometricBottomDown: isometric(35.4, 314.7, 299.8),
  isometricBottomUp: isometric(35.4, 45.3, 60.2),
  isometricLeftDown: isometric(35, 45, 0),
  isometricLeftUp: isometric(325, 45, 0),
  isometricOffAxis1Left: isometric(18, 64, 0),
  isometricOffAxis1Right: isometric(18, 334, 0),
  isometricOffAxis1Top: isometric(301.3, 306.5, 57.6),
  isometricOffAxis2Left: isometric(18, 26, 0),
  isometricOffAxis2Right: isometric(18, 296, 0),
  isometricOffAxis2Top: isometric(301.3, 53.5, 302.4),
  isometricOffAxis3Bottom: isometric(58.7, 306.5, 302.4),
  isometricOffAxis3Left: isometric(342, 64, 0),
  isometricOffAxis3Right: isometric(342, 334, 0),
  isometricOffAxis4Bottom: isometric(58.7, 53.5, 57.6),
  isometricOffAxis4Left: isometric(342, 26, 0),
  isometricOffAxis4Right: isometric(342, 296, 0),
  isometricRightDown: isometric(325, 315, 0),
  isometricRightUp: isometric(35, 315, 0),
  isometricTopDown: isometric(324.6, 45.3, 299.8),
  isometricTopUp: isometric(324.6, 314.7, 60.2),
  perspectiveAbove: perspective(340, 0, 0, 38451),
  perspectiveAboveLeftFacing: perspective(39.3, 14.3, 341.1, 38451),
  perspectiveAboveRightFacing: perspective(39.3, 345.7, 18.9, 38451),
  perspectiveBelow: perspective(20, 0, 0, 38451),
  perspectiveContrastingLeftFacing: perspective(10.4, 43.9, 356.4, 38451),
  perspectiveContrastingRightFacing: perspective(10.4, 316.1, 3.6, 38451),
  perspectiveFront: perspective(0, 0, 0, 38451),
  perspectiveHeroicExtremeLeftFacing: perspective(8.1, 34.5, 357.1, 18981),
  perspectiveHeroicExtremeRightFacing: perspective(8.1, 325.5, 2.9, 18981),
  perspectiveHeroicLeftFacing: perspective(349, 14.3, 2.6, 38451),
  perspectiveHeroicRightFacing: perspective(349, 345.7, 357.4, 38451),
  perspectiveLeft: perspective(0, 20, 0, 38451),
  perspectiveRelaxed: perspective(309.6, 0, 0, 38451),
  perspectiveRelaxedModerately: perspective(324.8, 0, 0, 38451),
  perspectiveRight: perspective(0, 340, 0, 38451),
};

const OBLIQUE_DIRECTIONS = {
  Bottom: { ox: 0, oy: 0.5, skewAngle: 90 },
  BottomLeft: { ox: -0.5, oy: 0.5, skewAngle: 45 },
  BottomRight: { ox: 0.5, oy: 0.5, skewAngle: 135 },
  Left: { ox: -0.5, oy: 0, skewAngle: -360 },
  Right: { ox: 0.5, oy: 0, skewAngle: 180 },
  Top: { ox: 0, oy: -0.5, skewAngle: -90 },
  TopLeft: { ox: -0.5, oy: -0.5, skewAngle: -45 },
  TopRight: { ox: 0.5, oy: -0.5, skewAngle: -135 },
};

const OBLIQUE_CAMERAS = Object.entries(OBLIQUE_DIRECTIONS).flatMap(([suffix, direction]): [string, CameraPreset][] => {
  const eye = { vx: LEGACY_EYE_SHIFT * direction.ox, vy: LEGACY_EYE_SHIFT * direction.oy };
  return [
    [`oblique${suffix}`, { ...FRONT, ...direction, skewAmount: 30 }],
    [`legacyOblique${suffix}`, { ...FRONT, ...direction, skewAmount: 50 }],
    [`legacyPerspective${suffix}`, { ...LEGACY_PERSPECTIVE, ...direction, ...eye, skewAmount: 50 }],
  ];
});

export const CAMERA_PRESETS: ReadonlyMap<string, CameraPreset> = new Map([
  ...Object.entries(TURNED_CAMERAS),
  ...OBLIQUE_CAMERAS,
]);
