/**
 * Builds presentations from descriptions of pages: a single slide from a model, which is then merged into the open
 * deck, or whole decks.
 */

import { imageType } from "../../../machine/index.ts";
import { compact, EMU_PER_PT } from "../../../shared/index.ts";
import { pxToEmu } from "../../analysis/index.ts";
import {
  addElement,
  addPicture,
  createBlankPptx,
  cropOfPhoto,
  type EmuRect,
  editPictureSrcRect,
  type NewElementSpec,
  type OpenedPptx,
  openPptx,
  promoteSlideBackground,
  savePptx,
  setShapeAdjustValues,
} from "../../file/index.ts";
import { coverCropFractions } from "../cover-crop.ts";
import {
  CANVAS_WIDTH,
  type GeneratedPageSpec,
  type PageFailure,
  parseGeneratedPageSpec,
  readMeasuredPage,
  type ShapeSpec,
} from "./page-spec.ts";

const ANCHORS = { top: "t", middle: "ctr", bottom: "b" } as const;
const NO_INSETS = { l: 0, t: 0, r: 0, b: 0 };

export interface FetchedImage {
  readonly bytes: Uint8Array;
  readonly ext: string;
  /** The image's own size in pixels. */
  readonly natural?: { readonly width: number; readonly height: number };
}

interface GeneratedPageDependencies {
  /** Returns null if there is no usable image, like a failure. */
  readonly fetchImage: (url: string) => Promise<FetchedImage | null>;
}

/** A built page. `imageFailures` lists the addresses of images that were left out. */
type GeneratedPage =
  | { readonly ok: true; readonly bytes: Uint8Array; readonly imageFailures: string[]; readonly warnings: string[] }
  | PageFailure;

export async function buildGeneratedPagePptx(
  specJson: string,
  dependencies: GeneratedPageDependencies,
): Promise<GeneratedPage> {
  const parsed = parseGeneratedPageSpec(specJson);
  if (!parsed.ok) return parsed;
  const { spec, warnings } = parsed;
  const images = await downloadImages(spec, dependencies);
  const opened = await openPptx(await createBlankPptx());
  const imageFailures = drawPage(opened, 0, spec, images);
  return { ok: true, bytes: await savePptx(opened), imageFailures, warnings };
}

/**
 * Builds a deck from pages that were measured in a browser. A page that can't be used stays blank, so that the others
 * keep their positions.
 */
export async function buildMeasuredPptx(pages: readonly unknown[]): Promise<Uint8Array> {
  const opened = await openPptx(await createBlankPptx(pages.length));
  for (const [index, page] of pages.entries()) {
    const parsed = readMeasuredPage(page);
    if (parsed.ok)
      drawPage(opened, index, parsed.spec, await downloadImages(parsed.spec, { fetchImage: includedImage }));
  }
  return savePptx(opened);
}

async function includedImage(url: string): Promise<FetchedImage | null> {
  const bytes = Buffer.from(url.slice(url.indexOf(",") + 1), "base64");
  const type = imageType(bytes);
  return type ? { bytes, ext: type } : null;
}

/** Draws a page. Returns the addresses of the images that were left out. */
function drawPage(
  opened: OpenedPptx,
  slideIndex: number,
  spec: GeneratedPageSpec,
  images: ReadonlyMap<string, FetchedImage | null>,
): string[] {
  const { size, slides } = opened.deck;
  const slide = slides[slideIndex];
  if (!slide) throw new Error("the blank presentation has no slide");
  const emu = (px: number) => pxToEmu(px, size.cx / CANVAS_WIDTH);
  const imageFailures: string[] = [];
  if (spec.background)
    addElement(slide, { kind: "rect", offset: { x: 0, y: 0, cx: size.cx, cy: size.cy }, fillColor: spec.background });
  for (const element of spec.elements) {
    const offset = { x: emu(element.x), y: emu(element.y), cx: emu(element.w), cy: emu(element.h) };
    if (element.type !== "image") {
      const { id } = addElement(slide, newElement(element, offset));
      const { radius, w, h } = element;
      if (radius !== undefined) setShapeAdjustValues(slide, id, { adj: cornerOf(radius / Math.min(w, h)) });
      continue;
    }
    const image = images.get(element.url);
    const picture = image && addPicture(opened, slide, { bytes: image.bytes, ext: image.ext, offset });
    const crop = image?.natural && coverCropFractions(image.natural.width, image.natural.height, element.w, element.h);
    if (!picture) imageFailures.push(element.url);
    else if (crop) editPictureSrcRect(slide, picture.id, cropOfPhoto(image.bytes, crop));
  }
  promoteSlideBackground(slide, size);
  return imageFailures;
}

/** Converts a corner radius, as a share of the shorter side, to the value of the shape's guide. */
function cornerOf(share: number): number {
  return Math.round(Math.min(share, 0.5) * 100_000);
}

/** Downloads each image once, and all at the same time. */
async function downloadImages({ elements }: GeneratedPageSpec, dependencies: GeneratedPageDependencies) {
  const images = new Map<string, FetchedImage | null>();
  const urls = new Set(elements.flatMap((element) => (element.type === "image" ? element.url : [])));
  await Promise.allSettled([...urls].map(async (url) => images.set(url, await dependencies.fetchImage(url))));
  return images;
}

function newElement(
  { shape = "textbox", fill, stroke, paragraphs, valign = "top" }: ShapeSpec,
  offset: EmuRect,
): NewElementSpec {
  return compact<NewElementSpec>({
    kind: shape,
    offset,
    fillColor: fill,
    stroke: stroke && { color: stroke.color, widthEmu: Math.round(stroke.widthPt * EMU_PER_PT) },
    paragraphs,
    bodyPr: paragraphs && { wrap: "square", anchor: ANCHORS[valign], insetsEmu: NO_INSETS },
  });
}
