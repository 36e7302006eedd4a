/**
 * Vectors and matrices for 3D scenes. In shape space, x points to the right, y down and z towards the viewer. Angles
 * are in degrees.
 */
import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";

export type Vector = readonly [x: number, y: number, z: number];
/** A matrix as three rows. It is multiplied by column vectors. */
export type Matrix = readonly [Vector, Vector, Vector];

export function dot(a: Vector, b: Vector): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

export function normalize([x, y, z]: Vector): Vector {
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}

export function centroid(vertices: readonly Vector[]): Vector {
  const mean = (axis: 0 | 1 | 2) => vertices.reduce((sum, vertex) => sum + vertex[axis], 0) / vertices.length;
  return [mean(0), mean(1), mean(2)];
}

export function transform([a, b, c]: Matrix, vector: Vector): Vector {
  return [dot(a, vector), dot(b, vector), dot(c, vector)];
}

export function transpose([a, b, c]: Matrix): Matrix {
  const column = (index: 0 | 1 | 2): Vector => [a[index], b[index], c[index]];
  return [column(0), column(1), column(2)];
}

export function cameraMatrix(lat: number, lon: number, rev: number): Matrix {
  return matMul(matMul(rotZ(rev), rotX(lat)), rotY(lon));
}

function matMul([a, b, c]: Matrix, right: Matrix): Matrix {
  const columns = transpose(right);
  return [transform(columns, a), transform(columns, b), transform(columns, c)];
}

function rotX(deg: number): Matrix {
  const [cos, sin] = [Math.cos(deg * RADIANS_PER_DEGREE), Math.sin(deg * RADIANS_PER_DEGREE)];
  return [
    [1, 0, 0],
    [0, cos, sin],
    [0, -sin, cos],
  ];
}

function rotY(deg: number): Matrix {
  const [cos, sin] = [Math.cos(deg * RADIANS_PER_DEGREE), Math.sin(deg * RADIANS_PER_DEGREE)];
  return [
    [cos, 0, -sin],
    [0, 1, 0],
    [sin, 0, cos],
  ];
}

export function rotZ(deg: number): Matrix {
  const [cos, sin] = [Math.cos(deg * RADIANS_PER_DEGREE), Math.sin(deg * RADIANS_PER_DEGREE)];
  return [
    [cos, sin, 0],
    [-sin, cos, 0],
    [0, 0, 1],
  ];
}
