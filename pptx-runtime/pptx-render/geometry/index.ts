export { connectorBezier, connectorPoints, isConnectorPreset } from "./connectors.ts";
export { PathB } from "./path-builder.ts";
export { D2R, ellipsePoint, type Point } from "./preset-frame.ts";
export { type PresetPaths, presetPath } from "./preset-path.ts";
export { isPillPreset, presetPolygon } from "./preset-polygon.ts";
