/**
 * Reads the files of a template pack, which are next to the working copy. Other programs write them, so they are read
 * each time, and missing or invalid values are ignored.
 */
import { readFile } from "node:fs/promises";
import { dirname, isAbsolute, join } from "node:path";
import { z } from "zod";
import { compact, isRecord } from "../../../shared/index.ts";
import type { CardStyle } from "../../analysis/index.ts";
import { PAGE_PLAN_FILE } from "../../authoring/index.ts";
import type { PxRect } from "../../render/index.ts";

const MANIFEST_FILE = "template.json";

/** The manifest's description of the template's own pages. */
export interface Chrome {
  /** The pages by role. Undefined for a template with a single page. */
  readonly roles?: RolePages;
  readonly card?: CardStyle;
  readonly contentRegion?: {
    readonly bottom: number;
    /** The boxes of fields such as the footer and the page number. */
    readonly fieldBoxes: readonly PxRect[];
  };
}

export interface RolePages {
  readonly templatePageCount: number;
  /** The index of each role's page. */
  readonly rolePages: Readonly<Record<string, number>>;
}

const color = z
  .string()
  .regex(/^#[0-9a-fA-F]{6}$/)
  .toUpperCase();
const panelSchema = z.object({ fill: color, stroke: color.optional().catch(undefined) });
const fieldSchema = z.object({ box: z.object({ x: z.number(), y: z.number(), cx: z.number(), cy: z.number() }) });
const regionSchema = z.union([
  z.object({ y: z.number(), cy: z.number() }),
  z.object({ y: z.number(), height: z.number() }),
]);

async function readBeside(workingPath: string | undefined, name: string): Promise<unknown> {
  if (!workingPath || !isAbsolute(workingPath)) return undefined;
  try {
    const text = await readFile(join(dirname(workingPath), name), "utf8");
    return JSON.parse(text.replace(/^\uFEFF/, ""));
  } catch {
    return undefined;
  }
}

export function readPagePlan(workingPath: string | undefined): Promise<unknown> {
  return readBeside(workingPath, PAGE_PLAN_FILE);
}

export async function readChrome(workingPath: string | undefined): Promise<Chrome> {
  const manifest = await readBeside(workingPath, MANIFEST_FILE);
  if (!isRecord(manifest) || !isRecord(manifest.chrome)) return {};
  const { rolePages, pageCount, primitives, contentRegion, fields } = manifest.chrome;
  const panel = Array.isArray(primitives) ? primitives.filter(isRecord).find(({ id }) => id === "panel") : undefined;
  const card = panelSchema.safeParse(panel).data;
  return compact({
    roles: rolePagesOf(rolePages, pageCount),
    card: card && compact(card),
    contentRegion: contentRegionOf(contentRegion, fields),
  });
}

/** The template's pages by role. Without a valid page count, the template ends with the last page that has a role. */
export function rolePagesOf(given: unknown, pageCount: unknown): RolePages | undefined {
  const kept = Object.entries(isRecord(given) ? given : {}).filter((entry): entry is [string, number] =>
    isWhole(entry[1], 0),
  );
  if (kept.length === 0) return undefined;
  const templatePageCount = isWhole(pageCount, 1) ? pageCount : Math.max(...kept.map(([, index]) => index)) + 1;
  return { templatePageCount, rolePages: Object.fromEntries(kept) };
}

function isWhole(value: unknown, least: number): value is number {
  return typeof value === "number" && Number.isInteger(value) && value >= least;
}

function contentRegionOf(given: unknown, fields: unknown): Chrome["contentRegion"] {
  const region = regionSchema.safeParse(given).data;
  if (!region) return undefined;
  const boxes = Object.values(isRecord(fields) ? fields : {}).flatMap(
    (field) => fieldSchema.safeParse(field).data?.box ?? [],
  );
  return {
    bottom: region.y + ("cy" in region ? region.cy : region.height),
    fieldBoxes: boxes.map(({ x, y, cx, cy }) => ({ x, y, w: cx, h: cy })),
  };
}
