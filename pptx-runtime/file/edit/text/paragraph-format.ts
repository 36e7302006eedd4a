/** Changes bullets, spacing, alignment and levels in paragraph models. */
import { isPictogramFont } from "../../../../ooxml/symbols/portable.ts";
import { clamp, compact, EMU_PER_PT } from "../../../../shared/index.ts";
import type { BulletModel, ParagraphModel, PPrDirtyFlags, PPrExplicit, TextAlign } from "../../model/index.ts";

/** The changes to a paragraph. Absent fields stay as they are. */
export interface ParagraphFormatPatch {
  readonly bullet?: BulletModel["type"];
  readonly bulletChar?: string;
  /** The hanging indent for each list level. */
  readonly bulletHangEmu?: number;
  /** The size in percent of the text size. */
  readonly bulletSizePct?: number;
  readonly bulletColor?: string;
  /** The line spacing in percent of single spacing. */
  readonly lineSpacingPct?: number;
  readonly spaceBeforePt?: number;
  readonly spaceAfterPt?: number;
  readonly align?: TextAlign;
  /** The number of list levels to move down, or up if it is negative. */
  readonly indentDelta?: number;
}

const BULLET_HANG_EMU = 228600;
/**
 * The hanging indents of numbered lists in ems: the minimum, at which a number doesn't touch the text, and the usual
 * one.
 */
const NUMBER_HANG = { least: 1.2, usual: 1.5 };
/** The deepest list level, counted from 0. */
export const DEEPEST_LEVEL = 8;
/** The spacings. Each has two units, and setting one removes the other. */
const SPACING_PATCHES = [
  { given: "lineSpacingPct", field: "lineHeight", rival: "lineExact", flag: "lnSpc" },
  { given: "spaceBeforePt", field: "spaceBefore", rival: "spaceBeforePct", flag: "spcBef" },
  { given: "spaceAfterPt", field: "spaceAfter", rival: "spaceAfterPct", flag: "spcAft" },
] as const;

/** Changes the paragraphs in place, and marks the properties that have to be written. */
export function applyParagraphFormat(
  paragraphs: readonly ParagraphModel[],
  patch: ParagraphFormatPatch,
): PPrDirtyFlags {
  const flags: PPrDirtyFlags = {};
  for (const paragraph of paragraphs) {
    for (const property of formatParagraph(paragraph, patch)) {
      if (paragraph.pPrExplicit) paragraph.pPrExplicit[property] = true;
      flags[property === "marL" || property === "indent" ? "indents" : property] = true;
    }
    if (patch.indentDelta) Object.assign(flags, shiftLevel(paragraph, patch.indentDelta));
  }
  return flags;
}

/** The properties that a paragraph has itself after an edit. */
type Stated = (keyof PPrExplicit)[];

function formatParagraph(paragraph: ParagraphModel, patch: ParagraphFormatPatch): Stated {
  const stated = [...setBullet(paragraph, patch), ...styleBullet(paragraph, patch)];
  for (const { given, field, rival, flag } of SPACING_PATCHES) {
    if (patch[given] === undefined) continue;
    paragraph[field] = patch[given];
    delete paragraph[rival];
    stated.push(flag);
  }
  if (patch.align) {
    paragraph.align = patch.align;
    stated.push("align");
  }
  return stated;
}

function shownBullet({ bullet }: ParagraphModel): BulletModel | undefined {
  return bullet?.type === "none" ? undefined : bullet;
}

function hangs({ indent = 0 }: ParagraphModel): boolean {
  return indent < 0;
}

function hang(paragraph: ParagraphModel, emu: number): Stated {
  paragraph.marL = emu * ((paragraph.level ?? 0) + 1);
  paragraph.indent = 0 - emu;
  return ["marL", "indent"];
}

function setBullet(paragraph: ParagraphModel, { bullet, bulletChar, bulletHangEmu }: ParagraphFormatPatch): Stated {
  const previous = shownBullet(paragraph);
  if (!bullet)
    return bulletHangEmu !== undefined && (previous || hangs(paragraph)) ? hang(paragraph, bulletHangEmu) : [];
  if (bullet === "none") {
    paragraph.bullet = { type: "none" };
    return ["bullet", ...hang(paragraph, 0)];
  }
  const inherited = paragraph.bullet?.inherited;
  // In a symbol font, the new character would be displayed as a symbol.
  const font = isPictogramFont(previous?.font ?? inherited?.font ?? "") ? "" : previous?.font;
  const look = compact({ color: previous?.color, sizePct: previous?.sizePct, font, inherited });
  paragraph.bullet =
    bullet === "number"
      ? { type: "number", numType: "arabicPeriod", ...look }
      : { type: "char", char: bulletChar || "•", ...look };
  const em = bullet === "number" ? (paragraph.runs[0]?.fontSize ?? 0) * EMU_PER_PT : 0;
  const usual = Math.max(BULLET_HANG_EMU, Math.round(NUMBER_HANG.usual * em));
  if (bulletHangEmu !== undefined || !hangs(paragraph)) return ["bullet", ...hang(paragraph, bulletHangEmu ?? usual)];
  const { marL = 0, indent = 0 } = paragraph;
  if (-indent >= NUMBER_HANG.least * em) return ["bullet"];
  Object.assign(paragraph, { marL: marL + indent + usual, indent: -usual });
  return ["bullet", "marL", "indent"];
}

function styleBullet(paragraph: ParagraphModel, { bulletSizePct, bulletColor }: ParagraphFormatPatch): Stated {
  const bullet = shownBullet(paragraph);
  if (!bullet || (bulletSizePct === undefined && !bulletColor)) return [];
  // The picture of the bullet is removed, since it is now a character.
  const { mediaRef: _, ...written } = bullet;
  paragraph.bullet = { ...written, ...compact({ sizePct: bulletSizePct, color: bulletColor || undefined }) };
  return ["bullet"];
}

function shiftLevel(paragraph: ParagraphModel, delta: number): PPrDirtyFlags {
  return moveToLevel(paragraph, clamp((paragraph.level ?? 0) + delta, 0, DEEPEST_LEVEL));
}

/**
 * Moves a paragraph to another level. An inherited margin changes automatically, but that of a hanging indent in the
 * paragraph itself has to be changed.
 */
export function moveToLevel(paragraph: ParagraphModel, level: number): PPrDirtyFlags {
  const { level: oldLevel = 0, indent = 0, pPrExplicit } = paragraph;
  if (level === oldLevel) return {};
  if (level === 0) delete paragraph.level;
  else paragraph.level = level;
  if (!pPrExplicit?.marL || indent >= 0) return { level: true };
  paragraph.marL = -indent * (level + 1);
  return { level: true, indents: true };
}
