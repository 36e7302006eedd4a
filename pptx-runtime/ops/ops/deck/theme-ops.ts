/** The ops that give a deck another theme, or additional masters and layouts. */
import { z } from "zod";
import { chromaOf, luminance } from "../../../../ooxml/drawing/portable.ts";
import { getAttr } from "../../../../ooxml/index.ts";
import { compact, isRecord } from "../../../../shared/index.ts";
import {
  applyThemeToArchive,
  commitSaved,
  createTemplateFamily,
  faintLines,
  hasDarkPages,
  importSourceLayout,
  keepLinesVisible,
  type LayoutChain,
  linkThemeFonts,
  meantColors,
  nameSlotsAsUsual,
  newColors,
  type OpenedPptx,
  remapDeckColors,
  rememberAccents,
  reparseDeck,
  replacePlainPictures,
  showThemeBackground,
  srgbHex,
  type TemplateFamilySpec,
  type ThemeSpec,
  turnPages,
  turnPagesBack,
  validateTemplateFamily,
  visibleAccents,
  wantsDarkPages,
  withTypeface,
} from "../../../file/index.ts";
import { FOUR_SIDES, isNonEmptyText, optionalText, readField, readText } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { FILE_NUMBER } from "../../ranges.ts";
import { isHexColor } from "../charts/mark-colors.ts";
import { ELEMENT_KINDS } from "../insert/add-element.ts";
import { SENT_PARAGRAPHS } from "../insert/new-paragraphs.ts";

const SLOT = z.object({
  offset: z.object({ x: FILE_NUMBER, y: FILE_NUMBER, cx: FILE_NUMBER, cy: FILE_NUMBER }),
  paragraphs: SENT_PARAGRAPHS.optional(),
});

const BODY_PROPERTIES = z.object({
  wrap: z.enum(["square", "none"]),
  anchor: z.enum(["t", "ctr", "b"]),
  insetsEmu: FOUR_SIDES,
});

const ELEMENTS = z.array(
  SLOT.extend({
    kind: z
      .string()
      .refine(
        (kind) => ELEMENT_KINDS.has(kind),
        'expected "textbox" or a preset geometry name: rect, roundRect, ellipse, …',
      ),
    bodyPr: BODY_PROPERTIES.partial().optional(),
  }),
);

/**
 * The shapes and placeholders that a template family writes into its masters and layouts, checked against the file
 * format.
 */
const TEMPLATE_CONTENT = z.object({
  elements: ELEMENTS.optional(),
  layouts: z.array(z.object({ elements: ELEMENTS.optional(), slots: z.array(SLOT) })),
});

const FOLDERS = "slides|slideLayouts|slideMasters|theme|charts|diagrams|notesSlides|notesMasters|handoutMasters";
const PART_WITH_TEXT = new RegExp(`^ppt/(?:(?:${FOLDERS})/[^/]+|presentation|tableStyles)\\.xml$`);
const FONT_TAG = /<a:(?:latin|ea|cs|sym|buFont|font)\s[^>]*>/g;

/** The minimum chroma of a strong colour. */
const STRONG_CHROMA = 60;
/** The grey on which black and white are equally easy to read. */
const MEDIUM = "#757575";

interface ThemeChange extends ThemeSpec {
  /** Whether colours that slides specify directly stay as they are. */
  readonly schemeOnly?: true;
  /** Whether dark pages become light, or light ones dark, if the theme has such a colour for pages. */
  readonly turnsPages?: true;
  /** The new typefaces by the ones that they replace. The rest of the theme isn't changed then. */
  readonly typefaces?: Readonly<Record<string, string>>;
}

const applyThemeOp = defineOp({
  scope: "global",
  validate: (op): ThemeChange =>
    compact({
      name: readText(op, "name", '"name": the theme name'),
      colors: readSchemeColors(op),
      majorFont: optionalText(op.majorFont),
      minorFont: optionalText(op.minorFont),
      schemeOnly: op.schemeOnly === true || undefined,
      turnsPages: op.turnsPages === true || undefined,
      typefaces: readTypefaces(op),
    }),
  apply(sent, { opened }) {
    commitSaved(opened);
    const { schemeOnly, typefaces } = sent;
    if (typefaces) {
      const replaced = replaceTypefaces(opened, typefaces);
      if (replaced === 0) throw new GuidedError("No text names these typefaces.");
      readAgain(opened);
      return { after: { replaced } };
    }
    if (schemeOnly) {
      const patched = applyThemeToArchive(opened, sent);
      rememberAccents(opened, sent.colors);
      if (patched > 0) readAgain(opened);
      return { after: { patched, remapped: 0, backgrounds: 0 } };
    }
    const after = restyle(opened, sent);
    readAgain(opened);
    return { after };
  },
});

/** Their old records would show the old colours, and write them back with the next edit. */
function readAgain(opened: OpenedPptx): void {
  opened.deck.slides = reparseDeck(opened).deck.slides;
}

/**
 * Gives a deck new colours and fonts. Pages that were turned from light to dark, or from dark to light, get them as they
 * were made, and are turned again afterwards. So the order of these changes makes no difference.
 */
function restyle(opened: OpenedPptx, sent: ThemeChange) {
  if (sent.turnsPages && sent.colors.lt1 && replacePlainPictures(opened)) readAgain(opened);
  const wereDark = hasDarkPages(opened.deck);
  const turned = turnPagesBack(opened);
  if (turned) readAgain(opened);
  const areDark = hasDarkPages(opened.deck);
  const { lt1: page } = sent.turnsPages ? sent.colors : {};
  const shouldBeDark = (page ? wantsDarkPages(sent.colors) : undefined) ?? wereDark;
  const colors = sent.turnsPages ? bySlot(sent.colors, page ? shouldBeDark : areDark) : sent.colors;
  const { dk1, lt1, dk2, lt2, ...accents } = colors;
  if (shouldBeDark === areDark) {
    const others = turned ? newColors(opened, colors) : colors;
    const news = turned ? meantColors(opened, others) : colors;
    if (sent.turnsPages && (news.dk1 ?? news.lt1 ?? news.dk2 ?? news.lt2) && nameSlotsAsUsual(opened))
      readAgain(opened);
    if (page && (news.dk1 ?? news.lt1) && turnPages(opened, { name: sent.name, colors: news }, areDark))
      readAgain(opened);
    const after = recolor(opened, { ...sent, colors: news });
    return compact({
      ...after,
      isAsMade: (turned && !Object.keys(accents).some((slot) => slot in news)) || undefined,
      hasOwnColors: Object.keys(news).length < Object.keys(others).length || undefined,
    });
  }
  if (sent.turnsPages && !page && (dk2 ?? lt2) && nameSlotsAsUsual(opened)) readAgain(opened);
  // What is sent with the colour of pages is the look of these. What is sent without it is the deck's own.
  const after = recolor(opened, { ...sent, colors: page ? {} : colors });
  readAgain(opened);
  const look = Object.entries(turned ?? {}).filter(([slot]) => page || !(slot in accents));
  const ends = { ...Object.fromEntries(look), ...(page ? colors : compact({ dk1, lt1 })) };
  turnPages(opened, { name: sent.name, colors: ends }, shouldBeDark);
  return { ...after, backgrounds: after.backgrounds + showThemeBackground(opened) };
}

function recolor(opened: OpenedPptx, sent: ThemeSpec) {
  if (Object.keys(sent.colors).length === 0 && !sent.majorFont && !sent.minorFont)
    return { patched: 0, remapped: 0, backgrounds: 0 };
  const theme = { ...sent, colors: visibleAccents(opened.deck, sent.colors) };
  const faint = faintLines(opened);
  const remapped = remapDeckColors(opened, theme);
  linkThemeFonts(opened, theme);
  const patched = applyThemeToArchive(opened, theme);
  if (patched + remapped === 0) return { patched, remapped, backgrounds: 0 };
  rememberAccents(opened, sent.colors);
  keepLinesVisible(opened, faint);
  return { patched, remapped, backgrounds: theme.colors.lt1 ? showThemeBackground(opened) : 0 };
}

/**
 * The colours by the slots of the theme, in which `dk1` is the dark colour also if the pages are dark. Agents send the
 * colour of pages as `lt1`, and that of text as `dk1`.
 */
function bySlot(colors: ThemeSpec["colors"], isDark: boolean): ThemeSpec["colors"] {
  const { dk1: text, lt1: page, dk2: second, lt2, ...others } = colors;
  const isLighter = (one: string, other: string) =>
    (luminance(`#${srgbHex(one)}`) ?? 0) > (luminance(`#${srgbHex(other)}`) ?? 0);
  // On dark pages, a light colour that is sent alone is meant for text, and a dark one for cards.
  const missing = isDark ? MEDIUM : undefined;
  const [one, other] = [second ?? missing, lt2 ?? missing];
  const isSwapped = one && other && isLighter(one, other);
  // Strong colours are meant for titles. On dark pages, the slot of the darker colour has that of cards.
  const dk2 = isDark && !isSwapped && second && chromaOf(`#${srgbHex(second)}`) >= STRONG_CHROMA ? undefined : second;
  return compact({
    ...others,
    ...(isDark ? { dk1: page, lt1: text } : { dk1: text, lt1: page }),
    ...(isSwapped ? { dk2: lt2, lt2: dk2 } : { dk2, lt2 }),
  });
}

function readSchemeColors(op: OpRecord): ThemeSpec["colors"] {
  if (!isRecord(op.colors))
    throw needs(op, '"colors": a scheme-slot → "#RRGGBB" record (dk1/lt1/dk2/lt2/accent1..6/hlink/folHlink)');
  const slots = Object.entries(op.colors).map(([slot, color]) => {
    if (!isHexColor(color)) throw refusal(op, `colors.${slot} must be a "#RRGGBB" string`);
    return [slot, color] as const;
  });
  return Object.fromEntries(slots);
}

function readTypefaces({ typefaces }: OpRecord): ThemeChange["typefaces"] {
  if (!isRecord(typefaces)) return undefined;
  return Object.fromEntries(
    Object.entries(typefaces).filter((pair): pair is [string, string] => isNonEmptyText(pair[1])),
  );
}

const createTemplateFamilyOp = defineOp({
  scope: "global",
  validate(op): TemplateFamilySpec {
    const { family } = op;
    try {
      validateTemplateFamily(family);
    } catch (error) {
      throw new GuidedError(String(error));
    }
    readField(op, "family", TEMPLATE_CONTENT);
    return family;
  },
  apply: (family, { opened }) => ({ after: createTemplateFamily(opened, family) }),
});

/** Installs a layout. If the deck has it already, nothing is added. */
const installTemplateLayoutOp = defineOp({
  scope: "global",
  validate({ bundle }) {
    const chain = isRecord(bundle) ? bundle.chain : undefined;
    if (isLayoutChain(chain)) return chain;
    throw new GuidedError("Template installation needs a prepared native layout/master chain.");
  },
  apply(chain, { opened }) {
    const layoutPath = importSourceLayout(opened.archive, { chain });
    if (!layoutPath) throw new GuidedError("The native template family could not be installed.");
    return { after: { sourceLayoutPath: chain.layoutPath, layoutPath } };
  },
});

/** Recognises a chain by its fields alone, since chains are only made in this process, by copying a slide. */
function isLayoutChain(value: unknown): value is LayoutChain {
  return (
    isRecord(value) && isNonEmptyText(value.layoutPath) && isNonEmptyText(value.masterPath) && isRecord(value.parts)
  );
}

export const THEME_OPS = {
  applyTheme: applyThemeOp,
  createTemplateFamily: createTemplateFamilyOp,
  installTemplateLayout: installTemplateLayoutOp,
};

/** Replaces typefaces wherever the deck names them: in runs, masters and themes. Returns the number of places. */
function replaceTypefaces({ archive }: OpenedPptx, typefaces: Readonly<Record<string, string>>): number {
  const wanted = new Map(Object.entries(typefaces));
  let count = 0;
  for (const path of archive.pathsMatching(PART_WITH_TEXT)) {
    const xml = archive.readText(path) ?? "";
    const rewritten = xml.replace(FONT_TAG, (tag) => {
      const typeface = wanted.get(getAttr(tag, "typeface") ?? "");
      if (!typeface) return tag;
      count++;
      return withTypeface(tag, typeface);
    });
    if (rewritten !== xml) archive.writeText(path, rewritten);
  }
  return count;
}
