/**
 * Stores colours as references to the theme. A page sends all colours as values, even those that a person has chosen
 * from the theme. If an op is `themed`, its colours become references, so that they change with the theme. Colours that
 * were there before stay unchanged.
 */
import { linkThemeColors, tableThemeLinks, themeLinks } from "../../../ooxml/drawing/portable.ts";
import {
  adaptingWords,
  CHART_PART_RE,
  elementCNvPrId,
  foldElement,
  isTurnedSlide,
  patchedElementXml,
  type SlideElement,
  slideInheritanceCtx,
  TABLE_STYLES_PATH,
} from "../../file/index.ts";
import type { OpContext, OpOutcome, OpRecord } from "../op.ts";
import { rereadText } from "../ops/reread.ts";
import { addressedPage } from "./hardening.ts";

export function linkingPickedColors(op: OpRecord, ctx: OpContext, run: () => OpOutcome): OpOutcome {
  if (op.themed !== true) return run();
  const { archive } = ctx.opened;
  const before = (addressedPage(op, ctx)?.elements ?? []).map((element) => {
    return { element, xml: patchedElementXml(element) };
  });
  const background = addressedPage(op, ctx)?.bodyPrefix;
  const sharedParts = () => [...archive.pathsMatching(CHART_PART_RE), TABLE_STYLES_PATH];
  const parts = new Map(sharedParts().map((path) => [path, archive.sharedText(path)]));

  const outcome = run();

  const page = addressedPage(op, ctx);
  if (!page) return outcome;
  const { theme } = slideInheritanceCtx(archive, page.path);
  const links = themeLinks(theme);
  const isAdapting = op.adapting === true && isTurnedSlide(archive, page.path);
  page.bodyPrefix = linkThemeColors(page.bodyPrefix, links, background);
  const untouched = new Set(before.map(({ xml }) => xml));
  for (const element of page.elements) {
    const after = patchedElementXml(element);
    if (untouched.has(after)) continue;
    const earlier = before.find((each) => keyOf(each.element) === keyOf(element))?.xml;
    const isLinked = foldElement(page, element, (xml) => {
      const adapted = isAdapting && earlier ? adaptingWords(earlier, xml, theme) : xml;
      const linked = linkThemeColors(adapted, links, earlier);
      return linked === xml ? null : linked;
    });
    if (isLinked && ctx.unread?.element !== element) rereadText(ctx.opened, page, element);
  }
  for (const path of sharedParts()) {
    const [before, after] = [parts.get(path), archive.sharedText(path)];
    const own = path === TABLE_STYLES_PATH ? tableThemeLinks(theme) : links;
    const linked = after && after !== before ? linkThemeColors(after, own, before) : after;
    if (linked && linked !== after) archive.writeText(path, linked);
  }
  return outcome;
}

const keyOf = (element: SlideElement) => elementCNvPrId(element) ?? element.id;
