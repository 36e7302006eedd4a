import { createRequire } from "node:module";
import type * as UTIF from "utif2";
import { attempt } from "../../../machine/index.ts";
import { bufferView } from "../../../ooxml/index.ts";
import { clamp, TiffStructure } from "../../../shared/index.ts";
import { encodePng } from "../../file/index.ts";

const load = createRequire(import.meta.url);
/** Loaded by the first such picture, since few decks have one and every start would wait for it. */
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
/** A few bytes of header can claim any size, and the decoder makes up what is missing. Blank scans pack the tightest. */
const MAX_PIXELS = { least: 4096 * 4096, perFileByte: 1000, most: 8192 * 8192 };
/** Four inks and alpha at sixteen bits; a deeper pixel counts as several. */
const MAX_BITS_PER_PIXEL = 80;

interface ConvertedImage {
  png: Uint8Array;
  width: number;
  height: number;
}

/** The largest page of a TIFF, which pages cannot show, as a PNG; nothing when it cannot be decoded. */
export function tiffToPng(bytes: Uint8Array): ConvertedImage | undefined {
  return attempt(() => {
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
  });
}

function hasCredibleSize(page: UTIF.IFD, fileSize: number): boolean {
  const { least, perFileByte, most } = MAX_PIXELS;
  const bits = tagValue(page, TAG.bitsPerSample) * tagValue(page, TAG.samplesPerPixel);
  const weight = pixelCount(page) * Math.max(1, bits / MAX_BITS_PER_PIXEL);
  return weight > 0 && weight <= clamp(fileSize * perFileByte, least, most);
}

/** The decoder trusts the file: a circle of directories or an absurd count would run it out of memory. */
function hasFiniteDirectories(bytes: Uint8Array): boolean {
  const tiff = new TiffStructure(bytes);
  const seen = new Set<number>();
  // Some writers end the chain with a stray offset rather than 0; the decoder stops there too.
  for (let at = tiff.firstDirectory; at !== 0 && at + 2 <= bytes.length; at = tiff.directoryAfter(at)) {
    if (seen.has(at) || [...tiff.entries(at)].some(({ count }) => count > bytes.length)) return false;
    seen.add(at);
  }
  return true;
}

/** The decoder knows interleaved samples only, so each plane is decoded as a grey image and then woven in. */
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

/** The decoder's own conversion of inks works only in a browser. */
function cmykToRgba(page: UTIF.IFD): Uint8Array {
  const samples = tagValue(page, TAG.samplesPerPixel);
  const sampleBytes = tagValue(page, TAG.bitsPerSample) / 8;
  // Decoded samples are little-endian, so the last byte of each is the one that counts.
  const sample = (pixel: number, channel: number) => page.data[(pixel * samples + channel + 1) * sampleBytes - 1] ?? 0;
  const rgba = new Uint8Array(4 * pixelCount(page));
  for (let pixel = 0; 4 * pixel < rgba.length; pixel++) {
    const light = 1 - sample(pixel, 3) / 255;
    for (let ink = 0; ink < 3; ink++) rgba[4 * pixel + ink] = Math.round((255 - sample(pixel, ink)) * light);
    rgba[4 * pixel + 3] = samples > 4 ? sample(pixel, 4) : 255;
  }
  return rgba;
}
