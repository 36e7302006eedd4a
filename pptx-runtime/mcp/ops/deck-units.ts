/** Converts ops from the units of agents to those of the engine. */

import { z } from "zod";
import { readImageHeader } from "../../../machine/index.ts";
import { compact, isRecord } from "../../../shared/index.ts";
import type { Canvas } from "../../agent-ops/index.ts";
import { normalizeOpUnits, type Unit } from "../../agent-ops/index.ts";
import { coverCropFractions } from "../../authoring/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { SessionAssets } from "../files/session-assets.ts";

export const UNIT_PARAM_DOC =
  'All geometry is in canvas px, the same coordinates that read_slide, render_slide and the layout audit report. "px" and "canvas_px" mean the same and may be omitted; there is no emu on this surface. Send the numbers you read as they are, and never scale them.';

/** The maximum number of ops in a transaction. */
export const MAX_BATCH_OPS = 100;

export const unitSchema = z.enum(["px", "canvas_px"]).optional();

export const rawOpSchema = z
  .looseObject({
    op: z.string().min(1).describe('The canonical op name, such as "addElement". The field is op, not name or type.'),
    target: z
      .looseObject({
        slide: z
          .union([z.int().min(0), z.string().min(1)])
          .optional()
          .describe('A stable slideId from get_deck_outline ("s_2", preferred) or a 0-based index.'),
        el: z.string().min(1).optional().describe('An element id from read_slide, or "@" and an earlier clientRef.'),
        part: z
          .string()
          .min(1)
          .optional()
          .describe("The path of a master or layout, in place of slide; apply_ops only."),
      })
      .optional()
      .describe("The page or element. Deck ops mostly omit it; compose_slide and append_slide set target.slide."),
    unit: unitSchema,
  })
  .describe("The op's own fields (see describe_ops) stand beside op and target, never inside args or payload.");

/** The canvas of a deck, whose pages all have the same size. */
export function canvasOf({ slides: [page], sizeEmu }: DeckSnapshot): Canvas {
  if (!page) throw new GuidedError("pixel geometry needs a rendered page width");
  return { w: page.widthPx, h: page.heightPx, factor: sizeEmu.cx / page.widthPx };
}

/** A deck without pages has no canvas, but can still be given a page or a theme. */
const NO_CANVAS: Canvas = { w: 0, h: 0, factor: 1 };

export function inDeckUnits(
  ops: readonly OpRecord[],
  unit: Unit | undefined,
  snapshot: DeckSnapshot,
  assets: SessionAssets,
  hints: string[] = [],
): OpRecord[] {
  const namesPixels = [unit, ...ops.map((op) => op.unit)].some((named) => named === "px" || named === "canvas_px");
  const canvas = namesPixels || snapshot.slides.length > 0 ? canvasOf(snapshot) : NO_CANVAS;
  return normalizeOpUnits(ops, unit, canvas, hints).map((op) =>
    withAssetBytes(op, snapshot.documentId, assets, canvas),
  );
}

/** Gives ops that are already in the engine's units the images that they name. */
export function withAssets(ops: readonly OpRecord[], snapshot: DeckSnapshot, assets: SessionAssets): OpRecord[] {
  return ops.map((op) => withAssetBytes(op, snapshot.documentId, assets, canvasOf(snapshot)));
}

function withAssetBytes(sent: OpRecord, documentId: string, assets: SessionAssets, canvas: Canvas): OpRecord {
  const { assetId, mediaId, ...op } = sent;
  const isBackground = op.op === "setBackground";
  const isPicture = isBackground || op.op === "addPicture" || op.op === "replacePicture";
  const id = assetId ?? mediaId ?? (isBackground && isRecord(op.source) ? op.source.assetId : undefined);
  if (id === undefined || (!isPicture && op.op !== "addMedia")) return sent;
  if ("bytes" in op || "ext" in op) throw new GuidedError("assetId cannot be combined with bytes or ext.");
  const asset = assets.get(String(id));
  if (asset?.documentId !== documentId) {
    throw new GuidedError(
      "Unknown asset reference for this document; register the asset in the current binding first.",
    );
  }
  if (isPicture && asset.kind !== "image") throw new GuidedError(`${op.op} requires an image asset.`);
  if (op.op === "addMedia" && op.kind !== asset.kind) {
    throw new GuidedError(`addMedia kind must match the registered ${asset.kind} asset.`);
  }
  const { bytes, ext } = asset;
  if (!isBackground) return { ...op, bytes, ext };
  const { width = 0, height = 0 } = readImageHeader(bytes) ?? {};
  const srcRect = op.tile === true ? undefined : coverCropFractions(width, height, canvas.w, canvas.h);
  return compact({ srcRect, ...op, kind: "image", source: { bytes, ext } });
}
