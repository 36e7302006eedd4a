/** Guesses a picture's background colours from its border, and clears the areas in them that touch the border. */
import { sumOf } from "../../../shared/index.ts";

interface RgbaImage {
  readonly data: Uint8ClampedArray;
  readonly width: number;
  readonly height: number;
}

type Rgb = readonly [red: number, green: number, blue: number];

const TRANSPARENT_BELOW = 16;
const BORDER_SAMPLES = 512;
/** Colours count as one if the square of their distance is below this. */
const MERGE_LIMIT = 3 * 24 ** 2;
/**
 * The share of the border that a colour needs to count as background. With less, it is more likely an object that
 * touches the border.
 */
const MIN_SHARE = 0.08;
/** How far a channel may be off, for each per cent of tolerance. */
const DISTANCE_PER_PERCENT = 1.28;

function distance(data: Uint8ClampedArray, pixel: number, color: Rgb): number {
  const red = (data[4 * pixel] ?? 0) - color[0];
  const green = (data[4 * pixel + 1] ?? 0) - color[1];
  const blue = (data[4 * pixel + 2] ?? 0) - color[2];
  return red * red + green * green + blue * blue;
}

const alphaOf = (data: Uint8ClampedArray, pixel: number) => data[4 * pixel + 3] ?? 0;

function* borderPixels({ width, height }: RgbaImage, step: number): Generator<number> {
  if (width === 0 || height === 0) return;
  for (let x = 0; x < width; x += step) yield* [x, (height - 1) * width + x];
  for (let y = 0; y < height; y += step) yield* [y * width, (y + 1) * width - 1];
}

export function dominantBorderColors(image: RgbaImage, maxColors = 4): Rgb[] {
  const { data, width, height } = image;
  const step = Math.max(1, Math.floor((2 * (width + height) - 4) / BORDER_SAMPLES));
  const clusters: { mean: Rgb; count: number }[] = [];
  for (const pixel of borderPixels(image, step)) {
    if (alphaOf(data, pixel) < TRANSPARENT_BELOW) continue;
    const [red = 0, green = 0, blue = 0] = data.subarray(4 * pixel, 4 * pixel + 3);
    const distances = clusters.map(({ mean }) => distance(data, pixel, mean));
    const nearest = clusters[distances.indexOf(Math.min(MERGE_LIMIT, ...distances))];
    if (nearest) {
      const joined = (mean: number, value: number) => mean + (value - mean) / (nearest.count + 1);
      nearest.mean = [joined(nearest.mean[0], red), joined(nearest.mean[1], green), joined(nearest.mean[2], blue)];
      nearest.count++;
    } else clusters.push({ mean: [red, green, blue], count: 1 });
  }
  const least = MIN_SHARE * sumOf(clusters.map(({ count }) => count));
  return clusters
    .filter(({ count }) => count >= least)
    .sort((one, other) => other.count - one.count)
    .slice(0, maxColors)
    .map(({ mean: [red, green, blue] }) => [Math.round(red), Math.round(green), Math.round(blue)]);
}

/** Clears the background in a copy of the image. `tolerance` is in per cent. */
export function removeBorderBackground(image: RgbaImage, tolerance: number, palette = dominantBorderColors(image)) {
  const { width, height } = image;
  const data = new Uint8ClampedArray(image.data);
  let removedCount = 0;
  if (palette.length === 0) return { data, removedCount };

  const limit = 3 * (tolerance * DISTANCE_PER_PERCENT) ** 2;
  const visited = new Uint8Array(width * height);
  const stack: number[] = [];
  function visit(pixel: number) {
    if (visited[pixel] !== 0) return;
    visited[pixel] = 1;
    const isClear = alphaOf(image.data, pixel) < TRANSPARENT_BELOW;
    if (isClear || palette.some((color) => distance(data, pixel, color) <= limit)) stack.push(pixel);
  }

  for (const pixel of borderPixels(image, 1)) visit(pixel);
  for (let pixel = stack.pop(); pixel !== undefined; pixel = stack.pop()) {
    if (alphaOf(data, pixel) > 0) removedCount++;
    data[4 * pixel + 3] = 0;
    const x = pixel % width;
    if (x > 0) visit(pixel - 1);
    if (x < width - 1) visit(pixel + 1);
    if (pixel >= width) visit(pixel - width);
    if (pixel < (height - 1) * width) visit(pixel + width);
  }
  return { data, removedCount };
}
