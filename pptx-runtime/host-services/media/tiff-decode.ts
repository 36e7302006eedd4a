import { createRequire } from "node:module";
import type * as UTIF from "utif2";
import { bufferView } from "../../../ooxml/index.ts";
import { clamp, orElse, TiffStructure } from "../../../shared/index.ts";
import { encodePng } from "../../file/index.ts";

const load = createRequire(import.meta.url);
/** The decoder is loaded when it is first needed, since few decks have such pictures. */
const decoder = (): typeof UTIF => load("utif2");

const TAG = {
  width: "t256",
  height: "t257",
  bitsPerSample: "t258",
  photometric: "t262",
  samplesPerPixel: "t277",
  planarConfiguration: "t284",
};
/** The offsets and lengths of strips and of tiles. */
const CHUNK_TAGS = ["t273", "t279", "t324", "t325"];
const SEPARATE_PLANES = 2;
const PHOTOMETRIC_CMYK = 5;
/**
 * The maximum size of a picture. A few bytes can declare any size, and the decoder fills in missing data. Blank scans
 * have the highest compression.
 */
const MAX_PIXELS = { least: 4096 * 4096, perFileByte: 1000, most: 8192 * 8192 };
/**
 * The maximum number of bits for a pixel: four inks and alpha with sixteen bits each. With more, a pixel counts as
 * several.
 */
const MAX_BITS_PER_PIXEL = 80;

interface ConvertedImage {
  png: Uint8Array;
  width: number;
  height: number;
}

/** Converts the largest page of a TIFF to a PNG, since pages can't show TIFFs. Undefined if it can't be decoded. */
export function tiffToPng(bytes: Uint8Array): ConvertedImage | undefined {
  return orElse(() => {
    if (!hasFiniteDirectories(bytes)) return undefined;
    const file = bufferView(bytes);
    const [page] = decoder()
      .decode(file)
      .sort((a, b) => pixelCount(b) - pixelCount(a));
    if (!page || !hasCredibleSize(page, bytes.length)) return undefined;
    const samples = tagValue(page, TAG.samplesPerPixel);
    if (samples > 1 && tagValue(page, TAG.planarConfiguration) === SEPARATE_PLANES) decodePlanes(file, page, samples);
    else decoder().decodeImage(file, page);
    const { width, height } = page;
    const data = tagValue(page, TAG.photometric) === PHOTOMETRIC_CMYK ? cmykToRgba(page) : decoder().toRGBA8(page);
    return { png: encodePng({ width, height, data, channels: 4 }), width, height };
  }, undefined);
}

function hasCredibleSize(page: UTIF.IFD, fileSize: number): boolean {
  const { least, perFileByte, most } = MAX_PIXELS;
  const bits = tagValue(page, TAG.bitsPerSample) * tagValue(page, TAG.samplesPerPixel);
  const weight = pixelCount(page) * Math.max(1, bits / MAX_BITS_PER_PIXEL);
  return weight > 0 && weight <= clamp(fileSize * perFileByte, least, most);
}

/**
 * Checks the directories. The decoder doesn't, and would run out of memory if they form a circle or have an extreme
 * number of entries.
 */
function hasFiniteDirectories(bytes: Uint8Array): boolean {
  const tiff = new TiffStructure(bytes);
  const seen = new Set<number>();
  // Some programs end the list with an invalid position instead of 0. The decoder stops there, too.
  for (let at = tiff.firstDirectory; at !== 0 && at + 2 <= bytes.length; at = tiff.directoryAfter(at)) {
    if (seen.has(at) || [...tiff.entries(at)].some(({ count }) => count > bytes.length)) return false;
    seen.add(at);
  }
  return true;
}

/**
 * Decodes a TIFF with separate colour planes. The decoder only supports interleaved samples, so each plane is decoded
 * as a grey image, and they are combined afterwards.
 */
function decodePlanes(file: Buffer, page: UTIF.IFD, samples: number): void {
  const sampleBytes = Math.ceil(tagValue(page, TAG.bitsPerSample) / 8);
  const planes = Array.from({ length: samples }, (_, index) => decodePlane(file, page, index, samples));
  const data = new Uint8Array(samples * sampleBytes * pixelCount(page));
  for (const [index, plane] of planes.entries()) {
    for (let at = 0; at < plane.length; at++) {
      data[(Math.floor(at / sampleBytes) * samples + index) * sampleBytes + (at % sampleBytes)] = plane[at] ?? 0;
    }
  }
  Object.assign(page, { data, width: tagValue(page, TAG.width), height: tagValue(page, TAG.height) });
}

function decodePlane(file: Buffer, page: UTIF.IFD, index: number, planeCount: number): Uint8Array {
  const plane: UTIF.IFD = {
    ...page,
    [TAG.samplesPerPixel]: [1],
    [TAG.bitsPerSample]: [tagValue(page, TAG.bitsPerSample)],
    [TAG.planarConfiguration]: [1],
  };
  for (const tag of CHUNK_TAGS) {
    const chunks = page[tag];
    if (!Array.isArray(chunks)) continue;
    const each = chunks.length / planeCount;
    plane[tag] = chunks.slice(index * each, (index + 1) * each);
  }
  decoder().decodeImage(file, plane);
  return plane.data;
}

function tagValue(page: UTIF.IFD, tag: string): number {
  const values = page[tag];
  return Array.isArray(values) ? Number(values[0]) : 0;
}

function pixelCount(page: UTIF.IFD): number {
  return tagValue(page, TAG.width) * tagValue(page, TAG.height);
}

/** Converts CMYK to RGB. The decoder's own conversion only works in a browser. */
function cmykToRgba(page: UTIF.IFD): Uint8Array {
  const samples = tagValue(page, TAG.samplesPerPixel);
  const sampleBytes = tagValue(page, TAG.bitsPerSample) / 8;
  // Samples are little-endian, so the last byte of each is the most significant one.
  const sample = (pixel: number, channel: number) => page.data[(pixel * samples + channel + 1) * sampleBytes - 1] ?? 0;
  const rgba = new Uint8Array(4 * pixelCount(page));
  for (let pixel = 0; 4 * pixel < rgba.length; pixel++) {
    const light = 1 - sample(pixel, 3) / 255;
    for (let ink = 0; ink < 3; ink++) rgba[4 * pixel + ink] = Math.round((255 - sample(pixel, ink)) * light);
    rgba[4 * pixel + 3] = samples > 4 ? sample(pixel, 4) : 255;
  }
  return rgba;
}
