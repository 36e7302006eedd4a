/** A model's page description becomes a presentation of one slide, ready to be merged into the open one. */

import { compact, EMU_PER_PT } from "../../../shared/index.ts";
import { pxToEmu } from "../../analysis/index.ts";
import {
  addElement,
  addPicture,
  createBlankPptx,
  type EmuRect,
  editPictureSrcRect,
  type NewElementSpec,
  openPptx,
  promoteSlideBackground,
  savePptx,
} from "../../file/index.ts";
import { coverCropFractions } from "../cover-crop.ts";
import {
  CANVAS_WIDTH,
  type GeneratedPageSpec,
  type PageFailure,
  parseGeneratedPageSpec,
  type ShapeSpec,
} from "./page-spec.ts";

const ANCHORS = { top: "t", middle: "ctr", bottom: "b" } as const;
const NO_INSETS = { l: 0, t: 0, r: 0, b: 0 };

export interface FetchedImage {
  readonly bytes: Uint8Array;
  readonly ext: string;
  /** In pixels. */
  readonly natural?: { readonly width: number; readonly height: number };
}

interface GeneratedPageDependencies {
  /** Null, like a failure, means that there is no usable image. */
  readonly fetchImage: (url: string) => Promise<FetchedImage | null>;
}

/** `imageFailures` holds the address of each image element that was left out. */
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
  const {
    size,
    slides: [slide],
  } = opened.deck;
  if (!slide) throw new Error("the blank presentation has no slide");

  const emu = (px: number) => pxToEmu(px, size.cx / CANVAS_WIDTH);
  const imageFailures: string[] = [];
  if (spec.background)
    addElement(slide, { kind: "rect", offset: { x: 0, y: 0, cx: size.cx, cy: size.cy }, fillColor: spec.background });
  for (const element of spec.elements) {
    const offset = { x: emu(element.x), y: emu(element.y), cx: emu(element.w), cy: emu(element.h) };
    if (element.type !== "image") {
      addElement(slide, newElement(element, offset));
      continue;
    }
    const image = images.get(element.url);
    const picture = image && addPicture(opened, slide, { bytes: image.bytes, ext: image.ext, offset });
    const crop = image?.natural && coverCropFractions(image.natural.width, image.natural.height, element.w, element.h);
    if (!picture) imageFailures.push(element.url);
    else if (crop) editPictureSrcRect(slide, picture.id, crop);
  }
  promoteSlideBackground(slide, size);
  return { ok: true, bytes: await savePptx(opened), imageFailures, warnings };
}

/** Each address once, and all at the same time. */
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
