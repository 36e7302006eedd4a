/** Builds the layers that a template pack puts behind the pages of each role. Each layer stays an object of its own. */
import { z } from "zod";
import { channelToHex, hexToRgb, rgbToHex } from "../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";

const percentage = z.number().min(0).max(100);
const color = z.string().regex(/^#?[0-9a-fA-F]{6}$/);

export const deckCanvasSchema = z.object({ width: z.int().positive(), height: z.int().positive() });

const layerSchema = z.object({
  z_index: z.number().default(0),
  bbox_pct: z
    .union([
      z.object({ x: z.number(), y: z.number(), w: z.number(), h: z.number() }),
      z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }),
    ])
    .default({ x: 0, y: 0, w: 100, h: 100 }),
  fill_opacity_pct: percentage.default(100),
});

const stopSchema = z.object({ position_pct: percentage, color, opacity_pct: percentage.default(100) });

const variantSchema = z.object({
  page_role: z.string(),
  layers: z.array(
    z.union([
      layerSchema.extend({ kind: z.literal("solid"), fill: z.object({ color }) }),
      layerSchema.extend({ kind: z.literal("image"), asset_path: z.string().min(1) }),
      layerSchema.extend({
        kind: z.string(),
        fill: z.object({ gradient: z.object({ angle_deg: z.number(), stops: z.array(stopSchema).min(2) }) }),
      }),
    ]),
  ),
});

/**
 * The schema of a template pack's backgrounds. The file's own canvas isn't read: boxes are computed for the page that
 * is being composed.
 */
export const roleBackgroundsFileSchema = z.object({ variants: z.array(variantSchema) });

export type DeckCanvas = z.infer<typeof deckCanvasSchema>;
export type RoleBackgrounds = z.infer<typeof roleBackgroundsFileSchema> & { readonly canvas: DeckCanvas };
type RoleVariant = z.infer<typeof variantSchema>;

/** A box in pixels of the canvas. */
export interface CanvasBox {
  readonly x: number;
  readonly y: number;
  readonly cx: number;
  readonly cy: number;
}

export type BackgroundStep =
  | { readonly op: "setBackground"; readonly kind: "solid"; readonly color: string }
  | { readonly op: "addPicture"; readonly asset_path: string; readonly box: CanvasBox }
  | {
      readonly op: "overlayGradient";
      readonly box: CanvasBox;
      readonly angle_deg: number;
      readonly stops: z.infer<typeof stopSchema>[];
    };

/**
 * Numbers the references to scrims. It is never reset, so that references stay unique however many pages one
 * transaction holds.
 */
let scrimCount = 0;

/** The background for a role. The first of several variants counts. */
export function backgroundFor(role: string, file: RoleBackgrounds | undefined): BackgroundStep[] {
  const variant = file?.variants.find(({ page_role }) => page_role === role);
  return file && variant ? roleBackgroundToPlan(variant, file.canvas) : [];
}

/**
 * Builds a background's ops, with boxes in canvas pixels. `assets` maps the path of each image to its registered id.
 * Layers without one are skipped.
 */
export function roleBackgroundOps(
  slideIndex: number,
  steps: readonly BackgroundStep[],
  assets: Readonly<Record<string, string>> = {},
  onSkipLayer?: (assetPath: string) => void,
): OpRecord[] {
  const target = { slide: slideIndex };
  return steps.flatMap((step): OpRecord[] => {
    if (step.op === "setBackground") return [{ ...step, target }];
    if (step.op === "addPicture") {
      if (Object.hasOwn(assets, step.asset_path))
        return [{ op: "addPicture", target, assetId: assets[step.asset_path], offset: step.box }];
      onSkipLayer?.(step.asset_path);
      return [];
    }
    const clientRef = `scrim${++scrimCount}`;
    const stops = step.stops.map((stop) => ({
      pos: stop.position_pct / 100,
      color: toAlphaHex(stop.color, stop.opacity_pct),
    }));
    return [
      { op: "addElement", target, kind: "rect", offset: step.box, clientRef },
      {
        op: "setFill",
        target: { ...target, el: `@${clientRef}` },
        fill: { stops, angle: step.angle_deg * ANGLE_UNITS_PER_DEGREE },
      },
    ];
  });
}

function roleBackgroundToPlan({ layers }: RoleVariant, canvas: DeckCanvas): BackgroundStep[] {
  return layers
    .toSorted((a, b) => a.z_index - b.z_index)
    .map((layer): BackgroundStep => {
      const { bbox_pct: share, fill_opacity_pct: opacity } = layer;
      const [w, h] = "w" in share ? [share.w, share.h] : [share.width, share.height];
      const [across, down] = [canvas.width / 100, canvas.height / 100];
      const box = { x: share.x * across, y: share.y * down, cx: w * across, cy: h * down };
      if ("asset_path" in layer) return { op: "addPicture", asset_path: layer.asset_path, box };
      const { fill } = layer;
      if ("color" in fill)
        return {
          op: "setBackground",
          kind: "solid",
          color: opacity < 100 ? toAlphaHex(fill.color, opacity) : fill.color,
        };
      const stops = fill.gradient.stops
        .toSorted((a, b) => a.position_pct - b.position_pct)
        .map((stop) => ({ ...stop, opacity_pct: (stop.opacity_pct * opacity) / 100 }));
      return { op: "overlayGradient", box, angle_deg: fill.gradient.angle_deg, stops };
    });
}

function toAlphaHex(rgb: string, opacityPct: number): string {
  return rgbToHex(...hexToRgb(rgb)) + channelToHex((opacityPct * 255) / 100);
}
