/** The tools that download and insert an image in a single call. */
import { z } from "zod";
import { readImageHeader } from "../../../machine/index.ts";
import { compact } from "../../../shared/index.ts";
import type { Canvas } from "../../agent-ops/index.ts";
import { collectNodeInfos, findNodeInfo } from "../../analysis/index.ts";
import { coverCropFractions, planAdditions } from "../../authoring/index.ts";
import { targetOf } from "../../ops/index.ts";
import { LOCAL_IMAGE_EXTENSIONS } from "../files/image-sources.ts";
import { auditChangedPage } from "../framework/audits.ts";
import { createdBy } from "../framework/compact-records.ts";
import { ToolRefusal } from "../framework/results.ts";
import { defineTool, revisionSchema } from "../framework/tool.ts";
import { requirePage, type ToolCall } from "../framework/tool-call.ts";
import { canvasOf } from "../ops/deck-units.ts";
import { withWholePicture } from "../ops/whole-pictures.ts";
import { imageFrom, imageSourceSchema } from "./asset-tools.ts";

/** The default frame of an image, in fractions of the canvas. */
const DEFAULT_FRAME = { maxWidth: 0.9, maxHeight: 0.6, top: 0.18 };

const pageIndexSchema = z.int().describe("0-based page index: P1 is 0.");

export const insertWebImageTool = defineTool({
  name: "insert_web_image",
  kind: "write",
  description:
    "Fetch or read one image and place it on a page, in one step. Without offset it keeps its aspect ratio, fits within 90% of the canvas width and 60% of its height, and is centred horizontally with its top at 18%, whatever lies there; so give offset on a page that has content. To use one image several times, or together with other ops, use register_asset.",
  args: {
    slideIndex: pageIndexSchema,
    url: imageSourceSchema,
    offset: z
      .object({ x: z.number(), y: z.number(), cx: z.number(), cy: z.number() })
      .optional()
      .describe(
        "Top-left corner, width and height of the box that it is fitted into, in the px that read_slide reports.",
      ),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideIndex, url, offset, expectedRevision }, call) {
    const before = call.readSnapshot();
    requirePage(before, slideIndex);
    const image = await pictureFrom(url, call);
    const adding = {
      op: "addPicture",
      target: { slide: slideIndex },
      ...image,
      offset: offset ?? defaultFrame(image.bytes, canvasOf(before)),
    };
    const deck = { slides: before.slides, templateOf: (index: number) => call.readTemplateOf(index) };
    const { making, ops, shaping } = offset
      ? planAdditions([adding], deck)
      : { making: [], ops: [adding], shaping: [] };
    const [sent = adding, ...others] = call.inDeckUnits(ops, undefined, before);
    const { whole, notice } = offset ? withWholePicture(sent) : { whole: sent, notice: undefined };
    const written = await call.commit({
      commands: [...making, whole, ...others, ...shaping],
      expectedRevision: expectedRevision ?? before.revision,
    });
    const audit = auditChangedPage(written.snapshot, slideIndex, call.asFound(before));
    const created = createdBy("addPicture", written);
    const replaced = whole.op === "replacePicture" ? String(targetOf(whole).el) : undefined;
    const fields = { applied: true, created: created && [created], replaced, notice, saved: false, ...audit };
    return call.answer(fields, written.snapshot);
  },
});

/**
 * Downloads a picture and checks its content. The op only checks the extension, and would insert an error page with the
 * name of a PNG.
 */
async function pictureFrom(source: string, call: ToolCall) {
  const image = await imageFrom(source, call);
  if (LOCAL_IMAGE_EXTENSIONS.includes(image.ext)) sizeOf(image.bytes);
  return image;
}

function sizeOf(bytes: Uint8Array) {
  const { width, height } = readImageHeader(bytes) ?? {};
  if (!width || !height) throw new ToolRefusal("could not decode image dimensions");
  return { width, height };
}

/** The image is never enlarged. */
function defaultFrame(bytes: Uint8Array, { w, h }: Canvas) {
  const { width, height } = sizeOf(bytes);
  const scale = Math.min(1, (DEFAULT_FRAME.maxWidth * w) / width, (DEFAULT_FRAME.maxHeight * h) / height);
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  const [cx, cy] = [scaled(width), scaled(height)];
  return { x: Math.round((w - cx) / 2), y: Math.round(DEFAULT_FRAME.top * h), cx, cy };
}

export const replaceImageTool = defineTool({
  name: "replace_image",
  kind: "write",
  description:
    "Swap the image of an existing picture element. The picture keeps its frame, to which the new image is cropped, and its place in the stacking order. Omit expectedRevision to write at the current revision while other agents work on other pages.",
  args: {
    slideIndex: pageIndexSchema,
    el: z.string().min(1).describe("The picture's element id from read_slide."),
    url: imageSourceSchema,
    keepSrcRect: z
      .boolean()
      .optional()
      .describe("true keeps the crop fractions; otherwise the new image is cropped to fill the frame."),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideIndex, el, url, keepSrcRect, expectedRevision }, call) {
    const before = call.readSnapshot();
    const image = await pictureFrom(url, call);
    // The slide is found by its id, since pages may have moved during the download, and another page may have a picture
    // with the same id.
    const slide = before.slideIds[slideIndex] ?? slideIndex;
    const page = before.slides[slideIndex];
    const frame = page && findNodeInfo(collectNodeInfos(page), el);
    const { width = 0, height = 0 } = readImageHeader(image.bytes) ?? {};
    const srcRect = frame && !keepSrcRect ? coverCropFractions(width, height, frame.w, frame.h) : undefined;
    const op = compact({ op: "replacePicture", target: { slide, el }, ...image, keepSrcRect, srcRect });
    const { snapshot } = await call.commit({ commands: [op], expectedRevision });
    const audit = auditChangedPage(snapshot, snapshot.slideIds.indexOf(String(slide)), call.asFound(before));
    return call.answer({ applied: true, saved: false, ...audit }, snapshot);
  },
});
