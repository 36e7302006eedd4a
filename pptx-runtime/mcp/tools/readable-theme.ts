import { luminance } from "../../../ooxml/drawing/portable.ts";
import { isRecord } from "../../../shared/index.ts";
import { pagesWithPictureBackground, solidHex6 } from "../../analysis/index.ts";
import { buildReadableOps, pagesOnOtherSide, pagesWithLostPictures, pagesWithPatches } from "../../authoring/index.ts";
import { type ThemeSpec, wantsDarkPages } from "../../file/index.ts";
import { paintSmall, pictureColors } from "../../host-services/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";
import type { ToolCall } from "../framework/tool-call.ts";

const KEPT_PICTURES =
  "These pages have pictures for their ground or their bars, which keep their colours; only the rest has the new look. Say so to whoever asked for it.";

const PATCHED_LOGOS =
  "A picture on these pages, such as a logo, has the old colour of its ground around it, and stands out as a patch now. Say to whoever asked for the theme that it needs a version without a ground of its own.";

const LOST_LOGOS =
  "A picture on these pages, such as a white logo, has the new colour of its ground and can't be seen any more. Say to whoever asked for the theme that it needs a version in another colour.";

const TURNED_LIGHT =
  "The pages were dark and are light now, since lt1 is their colour. If only the accents were to change, undo this, and leave out lt1 and dk1.";
const TURNED_DARK =
  "The pages were light and are dark now, since lt1 is their colour. If only the accents were to change, undo this, and leave out lt1 and dk1.";
const OWN_COLORS =
  "The pages have the colours again that they had before they were turned, instead of the greys that were sent. If these were asked for, send the same theme once more.";
const OTHER_SIDE =
  "is a picture, which the theme doesn't change. Say so to whoever asked for it. If they are to change as well, give them another background by setBackground, and texts and cards in colours that fit it.";
/** The maximum luminance of dark pages. */
const DIM = 0.18;

export const pageNumbers = (indexes: readonly number[]) => indexes.map((index) => index + 1);

/**
 * Keeps texts and labels readable if `written` has applied a theme. Which of them its colours make hard to read shows only
 * once they are there.
 */
export async function keptReadable(call: ToolCall, before: DeckSnapshot, written: Written): Promise<Written> {
  const { mutation, snapshot } = written;
  const { dryRun } = mutation.transaction;
  if (dryRun || !isThemed(written) || has(written, "isAsMade") || snapshot.slides.length === 0) return written;
  const earlier = snapshot.slideIds.map((id) => before.slides[before.slideIds.indexOf(id)]);
  const colors = call.adapter.readThemeColors(call.capability);
  const commands = buildReadableOps(earlier, snapshot.slides, { colors }, paintSmall);
  if (commands.length === 0) return written;
  const request = {
    commands,
    isolation: "per_op",
    expectedRevision: snapshot.revision,
    continuesLastStep: true,
  } as const;
  // This isn't a `commit`, since the theme stays even if none of these changes was possible.
  return { mutation, snapshot: (await call.mutate(request)).snapshot };
}

export function isThemed({ mutation }: Written): boolean {
  const { applied, records = [] } = mutation.transaction;
  return applied && records.some(({ op }) => op.op === "applyTheme" && !op.typefaces);
}

/**
 * Whether a theme gave pages back as they were made, where texts that are hard to read were so before, or with other
 * colours than those that were sent.
 */
function has({ mutation }: Written, result: "isAsMade" | "hasOwnColors"): boolean {
  const { records = [] } = mutation.transaction;
  return records.some(({ after }) => isRecord(after) && after[result] === true);
}

/** Tells an agent what a new theme has done to the pages besides their colours. */
export function effectsOfTheme(before: DeckSnapshot, written: Written, ops: readonly OpRecord[]) {
  const after = written.snapshot;
  const [was, is] = [hasDarkBackgrounds(before), hasDarkBackgrounds(after)];
  return {
    ...(was !== is && { turned: is ? TURNED_DARK : TURNED_LIGHT }),
    ...(has(written, "hasOwnColors") && { ownColors: OWN_COLORS }),
    ...pagesNotTurned(after, ops),
    ...unchangedPictures(before, after),
  };
}

/** Tells an agent which pages are still light though it has asked for dark ones, or still dark. */
function pagesNotTurned({ slides }: DeckSnapshot, ops: readonly OpRecord[]) {
  const colors = ops.findLast(({ op }) => op === "applyTheme")?.colors;
  const shouldBeDark = isRecord(colors) ? wantsDarkPages(colors as ThemeSpec["colors"]) : undefined;
  const others = shouldBeDark === undefined ? [] : pagesOnOtherSide(slides, shouldBeDark, paintSmall);
  if (others.length === 0) return {};
  const note = `These pages are still ${shouldBeDark ? "light" : "dark"}: their background ${OTHER_SIDE}`;
  return { notTurned: { pages: pageNumbers(others), note } };
}

function hasDarkBackgrounds({ slides }: DeckSnapshot): boolean {
  const dark = slides.filter(({ background }) => (luminance(solidHex6(background) ?? "#FFFFFF") ?? 1) < DIM);
  return 2 * dark.length > slides.length;
}

/** Tells an agent which pages have pictures that don't fit a new theme. */
export function unchangedPictures(before: DeckSnapshot, after: DeckSnapshot) {
  const pictured = pageNumbers(pagesWithPictureBackground(after.slides));
  const patched = pageNumbers(pagesWithPatches(before.slides, after.slides, pictureColors));
  const lost = pageNumbers(pagesWithLostPictures(before.slides, after.slides, pictureColors));
  return {
    ...(pictured.length > 0 && { pictures: { pages: pictured, note: KEPT_PICTURES } }),
    ...(patched.length > 0 && { logos: { pages: patched, note: PATCHED_LOGOS } }),
    ...(lost.length > 0 && { lostLogos: { pages: lost, note: LOST_LOGOS } }),
  };
}
