/** The agent names pages and a look; the tool finds the titles and the cards itself. */

import { z } from "zod";
import { isRecord } from "../../../shared/index.ts";
import {
  contentArea,
  inferDeckAccent,
  inferPageStyle,
  type PageStyle,
  pickStyleDonorIndex,
} from "../../analysis/index.ts";
import {
  buildExecutiveStyleOps,
  buildLightCleanupOps,
  buildTitleNormalizationOps,
  clashingPages,
  EXECUTIVE_ACCENT,
  isUsualTitleSize,
  outgrowsFrames,
  reflowOps,
  SEMANTIC_THEME_NAMES,
  sectionsFromPageRanges,
  semanticTheme,
  type ThemePreset,
  titlesInOtherSizes,
} from "../../authoring/index.ts";
import { paintSmall } from "../../host-services/index.ts";
import { GuidedError, type OpRecord } from "../../ops/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { MutateRequest, Written } from "../adapter/writes.ts";
import { auditChangedPage, auditTouchedPages } from "../framework/audits.ts";
import { recordsOf } from "../framework/compact-records.ts";
import {
  colorSchema,
  defineTool,
  revisionSchema,
  slideIndexesSchema,
  slideIndexSchema,
  trimmedText,
} from "../framework/tool.ts";
import { requirePage, type ToolCall } from "../framework/tool-call.ts";
import { keptReadable, pageNumbers, unchangedPictures } from "./readable-theme.ts";

const CLASHING_PICTURES =
  "Nothing was changed: the pictures in this deck's template keep their colours, and the theme's beside them would look worse than what is there. Say so to whoever asked for it. Single colours can still be changed by apply_ops.";

const KEPT_FONTS = "The deck keeps its own fonts: in those of the theme, its texts would no longer fit their places.";

const NOTHING_TO_AUDIT = `
<layout-audit>
✅ Sections are deck metadata: no page geometry, content or order changed, so there is nothing to audit.
→ Do not run check_layout for this change; continue with the request.
</layout-audit>`;

const expectedRevision = revisionSchema.optional();
const styleFromSchema = z
  .string()
  .min(1)
  .optional()
  .describe(
    'The stable slideId ("s_2") of the reference page; not a page number or a style name. Default: the nearest content page.',
  );

/** The pages on which there was nothing to restyle. */
function leftAlone(indexes: readonly number[], commands: readonly OpRecord[]): { leftAlone?: number[] } {
  const touched = new Set(commands.map(({ target }) => (isRecord(target) ? target.slide : undefined)));
  const pages = pageNumbers(indexes.filter((index) => !touched.has(index)));
  return pages.length > 0 ? { leftAlone: pages } : {};
}

async function restyle(
  call: ToolCall,
  request: MutateRequest,
  fallback: string,
  summary: object,
  audit: (written: Written) => object,
) {
  const written = await call.commit(request, fallback);
  const fields = { applied: true, ...summary, saved: null, records: recordsOf(written), ...audit(written) };
  return call.answer(fields, written.snapshot);
}

/** A page with an odd title would make the others odd. */
function usualDonorIndex(slides: DeckSnapshot["slides"], anchor: number, accent: string): number {
  const index = pickStyleDonorIndex(slides, anchor) ?? -1;
  const slide = slides[index];
  const { fontSize = 0 } = (slide && inferPageStyle(slide, accent).title) ?? {};
  return isUsualTitleSize(slides, fontSize) ? index : -1;
}

/** The style of the reference page, if there is one, and the fields that tell the agent which it was. */
function donorPageStyle(
  { slides, slideIds }: DeckSnapshot,
  [anchor = 0]: number[],
  accent: string,
  styleFrom?: string,
) {
  const index = styleFrom === undefined ? usualDonorIndex(slides, anchor, accent) : slideIds.indexOf(styleFrom);
  const donor = slides[index];
  if (!donor && styleFrom !== undefined) {
    throw new GuidedError(
      `styleFrom "${styleFrom}" is not a stable slideId in this deck; use get_deck_outline to select the reference page.`,
    );
  }
  const style: PageStyle | undefined = donor && inferPageStyle(donor, accent);
  return { style, styleFromSlideId: donor?.slideId ?? null, styleFromPage: donor ? index + 1 : null };
}

export const organizeDeckSectionsTool = defineTool({
  name: "organize_deck_sections",
  kind: "write",
  description:
    "Replace the deck's sections by named ones, each an inclusive range of page numbers counted from P1. Ranges must not overlap. It only organizes: no page's content or order changes.",
  args: {
    sections: z
      .array(z.object({ name: trimmedText(80), fromPage: z.int().min(1), toPage: z.int().min(1) }))
      .min(1)
      .max(12),
    expectedRevision,
  },
  run({ sections: ranges, expectedRevision }, call) {
    const sections = sectionsFromPageRanges(call.readSnapshot().slides.length, ranges);
    const request = { commands: [{ op: "setSections", sections }], expectedRevision };
    return restyle(call, request, "section transaction failed", { sections }, () => ({
      layoutAudit: NOTHING_TO_AUDIT,
    }));
  },
});

export const applySemanticThemeTool = defineTool({
  name: "apply_semantic_theme",
  kind: "write",
  description:
    "Restyle the whole deck with a complete, readable theme (colours and fonts) from a named preset. Explicit colours on pages and in charts move onto the new scheme, and texts in the old theme's fonts take the new ones; all content and the page order stay.",
  args: { preset: z.enum(SEMANTIC_THEME_NAMES), expectedRevision },
  async run({ preset, expectedRevision }, call) {
    const before = call.readSnapshot();
    const theme = semanticTheme(preset);
    const clashing = pageNumbers(clashingPages(before.slides, theme, paintSmall));
    if (clashing.length > 0) {
      const pictures = { pages: clashing, note: CLASHING_PICTURES };
      return call.answer({ applied: false, preset, pages: before.slides.length, pictures }, before);
    }
    const request = { commands: [{ op: "applyTheme", ...theme }], expectedRevision };
    const written = await call.commit(request, "theme transaction failed");
    const keepsFonts = outgrowsFrames(before.slides, written.snapshot.slides);
    const { snapshot: readable } = await keptReadable(
      call,
      before,
      keepsFonts ? await inOwnFonts(call, written, theme) : written,
    );
    const fields = {
      applied: true,
      preset,
      pages: before.slides.length,
      ...(keepsFonts && { fonts: KEPT_FONTS }),
      ...unchangedPictures(before, readable),
      saved: null,
      records: recordsOf(written),
    };
    return call.answer(
      { ...fields, ...auditTouchedPages({ ...written, snapshot: readable }, call.asFound(before)) },
      readable,
    );
  },
});

/** Applies only the colours, since the widths of the new fonts are unknown until they are applied. */
async function inOwnFonts(call: ToolCall, { snapshot }: Written, { name, colors }: ThemePreset): Promise<Written> {
  await call.adapter.undo(call.capability, snapshot.revision);
  return call.commit({ commands: [{ op: "applyTheme", name, colors }] }, "theme transaction failed");
}

export const normalizeTitleStyleTool = defineTool({
  name: "normalize_title_style",
  kind: "write",
  description:
    "Make the detected title of each target page look like that of one reference page: font size, weight, colour, alignment and following gap. A title without room for the size gets the largest that fits, and one on a cover, a chapter page or in a narrow column keeps its own; `otherSizes` names them. Body text, tables, charts and pictures are untouched. If any target has no title, nothing changes.",
  args: { referenceSlideIndex: slideIndexSchema, targetSlideIndexes: slideIndexesSchema, expectedRevision },
  run({ referenceSlideIndex, targetSlideIndexes, expectedRevision }, call) {
    const before = call.readSnapshot();
    const commands = buildTitleNormalizationOps(before.slides, referenceSlideIndex, targetSlideIndexes);
    const summary = { referencePage: referenceSlideIndex + 1, pages: pageNumbers(targetSlideIndexes) };
    return restyle(call, { commands, expectedRevision }, "title normalization failed", summary, (written) => {
      const otherSizes = titlesInOtherSizes(written.snapshot.slides, referenceSlideIndex, targetSlideIndexes);
      return { ...(otherSizes.length > 0 && { otherSizes }), ...auditTouchedPages(written, call.asFound(before)) };
    });
  },
});

export const lightCleanupSlidesTool = defineTool({
  name: "light_cleanup_slides",
  kind: "write",
  description:
    "A conservative clean-up of the selected pages: it only normalizes the detected titles' size and alignment and the spacing after them. Every word, image and chart, and the page structure, stay as they are.",
  args: { slideIndexes: slideIndexesSchema, styleFrom: styleFromSchema, expectedRevision },
  run({ slideIndexes, styleFrom, expectedRevision }, call) {
    const before = call.readSnapshot();
    const { style, ...donor } = donorPageStyle(before, slideIndexes, inferDeckAccent(before.slides), styleFrom);
    const commands = buildLightCleanupOps(before.slides, slideIndexes, style);
    const summary = { pages: pageNumbers(slideIndexes), ...leftAlone(slideIndexes, commands), ...donor };
    return restyle(call, { commands, expectedRevision }, "light clean-up failed", summary, (written) =>
      auditTouchedPages(written, call.asFound(before)),
    );
  },
});

export const reflowCardsTool = defineTool({
  name: "reflow_cards",
  kind: "write",
  description:
    "Even out a row of parallel information cards or steps, such as after one was added or deleted: equal widths, equal gaps, one top and one height. Texts that sit on a card or belong to a step move with it, arrows stay between their neighbours (a surplus one is deleted), and each card keeps its text and fill.",
  args: {
    slideIndex: slideIndexSchema,
    cardIds: z
      .array(z.string().min(1))
      .min(2)
      .max(8)
      .optional()
      .describe("Top-level element ids. Default: the one clear card row of the page."),
    expectedRevision,
  },
  run({ slideIndex, cardIds, expectedRevision }, call) {
    const before = call.readSnapshot();
    const { slide } = requirePage(before, slideIndex);
    const area = contentArea(slide, call.readTemplateOf(slideIndex).area);
    const commands = reflowOps({ slide, slideIndex }, cardIds ?? [], area);
    return restyle(
      call,
      { commands, expectedRevision },
      "card reflow failed",
      { pageNumber: slideIndex + 1 },
      ({ snapshot }) => auditChangedPage(snapshot, slideIndex, call.asFound(before)),
    );
  },
});

export const refreshExecutiveStyleTool = defineTool({
  name: "refresh_executive_style",
  kind: "write",
  description:
    "Give the selected pages a consistent executive-report look by standardizing their headings and evening out any clear card row. Facts, images, charts, the page order and all other pages stay as they are.",
  args: {
    slideIndexes: slideIndexesSchema,
    accentColor: colorSchema
      .optional()
      .describe(
        `#RRGGBB for headings where the reference page gives none; default: that of the deck's titles, else ${EXECUTIVE_ACCENT}.`,
      ),
    styleFrom: styleFromSchema,
    expectedRevision,
  },
  run({ slideIndexes, accentColor, styleFrom, expectedRevision }, call) {
    const before = call.readSnapshot();
    const { style, ...donor } = donorPageStyle(before, slideIndexes, accentColor ?? EXECUTIVE_ACCENT, styleFrom);
    const commands = buildExecutiveStyleOps(before.slides, slideIndexes, accentColor, style);
    const summary = { pages: pageNumbers(slideIndexes), ...leftAlone(slideIndexes, commands), ...donor };
    return restyle(call, { commands, expectedRevision }, "executive style refresh failed", summary, (written) =>
      auditTouchedPages(written, call.asFound(before)),
    );
  },
});
