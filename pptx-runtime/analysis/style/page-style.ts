/** The style of a page, inferred from how it looks, so that new content can look as if its author had made it. */
import { clamp, compact, groupBy, roundTo } from "../../../shared/index.ts";
import { isFooterType } from "../../file/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { solidHex6 } from "../reading/node-colors.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, hasText, type NodeInfo } from "../reading/node-infos.ts";
import { areaOf, bottomOf, pageRect, unionRect } from "../rectangles.ts";
import { bestBy } from "../tally.ts";
import { ladderRole, measureDominantText, type TextRole } from "./body-text.ts";
import { donorPalette } from "./colors.ts";
import {
  DEFAULT_TITLE_PT,
  inferTitleRule,
  interiorTitle,
  isBlankPanel,
  type TitleRule,
  type TitleStyle,
  titleStyle,
} from "./title.ts";

/** A share of the title's size, and the points within which it stays. */
const HEADING_STEP = { ratio: 0.55, least: 12, most: 20 };
const DETAIL_STEP = { ratio: 0.44, least: 10, most: 15 };
const BAND_BOTTOM_CAP = 0.94;
const PANEL = { maxArea: 0.5, minW: 0.12, minH: 0.05, rowBucketPx: 12 };
const MAX_COLUMNS = 3;
const CONTENT_PAGE_MIN_TEXTS = 4;

export interface CardStyle {
  readonly fill: string;
  readonly stroke?: string;
}

/** The source of the suggested sizes. */
export interface TypeScale {
  readonly source: "derived" | "default";
  readonly baseTitlePt: number;
  readonly baseTitlePx: number;
}

/**
 * The style of a page. All properties except for the accent colour are optional. Positions are fractions of the page.
 */
export interface PageStyle {
  readonly background?: string;
  readonly accent: string;
  readonly title?: TitleStyle;
  readonly titleRule?: TitleRule;
  /** The most frequent looks of text on the page. The following three roles are suggestions. */
  readonly dominantText?: TextRole;
  readonly typeScale?: TypeScale;
  readonly subtitle?: TextRole;
  readonly heading?: TextRole;
  readonly detail?: TextRole;
  /** The font that texts have to name to match the deck. */
  readonly font?: string;
  readonly card?: CardStyle;
  readonly columns?: number;
  /** The title's left edge. */
  readonly margin?: number;
  /** The vertical extent of the body text. */
  readonly band?: { readonly top: number; readonly bottom: number };
  readonly palette?: readonly string[];
}

export function inferPageStyle(slide: RenderSlide, accent: string): PageStyle {
  const infos = collectNodeInfos(slide);
  const { titleNode, body } = splitTexts(slide, infos);
  body.sort((a, b) => a.y - b.y);
  const title = titleNode && titleStyle(slide, titleNode);
  const background = solidHex6(slide.background);

  const baseTitlePt = title?.fontSize ?? DEFAULT_TITLE_PT;
  const step = ({ ratio, least, most }: typeof HEADING_STEP) => roundTo(clamp(baseTitlePt * ratio, least, most), 1);
  const inPx = (pt: number) => roundTo(ptToPx(pt, slide.scale || 1), 1);
  const role = (fontSize: number, color?: string) => compact({ fontSize, fontSizePx: inPx(fontSize), color });
  const heading = role(step(HEADING_STEP), title?.color);
  const detail = role(Math.min(heading.fontSize - 1, step(DETAIL_STEP)), ladderRole(body, background)?.color);

  return compact<PageStyle>({
    background,
    accent,
    title,
    titleRule: titleNode && inferTitleRule(slide, infos, titleNode),
    dominantText: measureDominantText(slide, body),
    typeScale: {
      source: title ? "derived" : "default",
      baseTitlePt,
      baseTitlePx: title?.fontSizePx || inPx(baseTitlePt),
    },
    subtitle: detail,
    heading,
    detail,
    ...inferCard(slide, infos),
    margin: title?.x,
    band: bodyBand(slide, body),
    palette: donorPalette(infos),
  });
}

/** The content page nearest to the anchor; at equal distance, the later. */
export function pickStyleDonorIndex(slides: readonly RenderSlide[], anchor: number): number | undefined {
  for (let distance = 0; distance < slides.length; distance++) {
    const donor = [anchor + distance, anchor - distance].find((index) => isContentPage(slides[index]));
    if (donor !== undefined) return donor;
  }
  return undefined;
}

export function describeTypeScale({ typeScale }: PageStyle): string {
  if (!typeScale) return "source unknown; not measured roles";
  return typeScale.source === "derived"
    ? `derived from measured title ${typeScale.baseTitlePx}px; not measured roles`
    : `default title ${typeScale.baseTitlePx}px; title not detected`;
}

/** The slide's own texts, its title among them, and those below the title. Small print at the foot is neither. */
function splitTexts(slide: RenderSlide, infos: readonly NodeInfo[]) {
  const nodes = nodeIndex(slide);
  const isFooter = ({ id }: NodeInfo) => {
    const node = nodes.get(id);
    return node !== undefined && "placeholder" in node && isFooterType(node.placeholder);
  };
  const texts = infos.filter((info) => !info.locked && hasText(info) && !isFooter(info));
  const titleNode = interiorTitle(slide, texts);
  return { texts, titleNode, body: texts.filter(({ y }) => y > (titleNode ? bottomOf(titleNode) : 0)) };
}

function isContentPage(slide: RenderSlide | undefined): boolean {
  if (!slide) return false;
  const { texts, titleNode, body } = splitTexts(slide, collectNodeInfos(slide));
  return texts.length >= CONTENT_PAGE_MIN_TEXTS && (ladderRole(body)?.fontSize ?? 0) < (titleNode?.fontSizePt ?? 0);
}

/** A card's looks, taken from the longest row of similar panels. */
function inferCard(slide: RenderSlide, infos: readonly NodeInfo[]): Pick<PageStyle, "card" | "columns"> {
  const page = pageRect(slide);
  const { maxArea, minW, minH, rowBucketPx } = PANEL;
  const panels = infos
    .filter(isBlankPanel)
    .filter(
      (info) =>
        !info.inGroup && areaOf(info) < maxArea * areaOf(page) && info.w >= minW * page.w && info.h >= minH * page.h,
    );
  const rows = groupBy(panels, ({ y, h }) => `${Math.round(y / rowBucketPx)} ${Math.round(h / rowBucketPx)}`);
  const row = bestBy(rows.values(), ({ length }) => length) ?? [];
  const [first, second] = row;
  if (!first || !second) return {};
  return { card: compact({ fill: first.fill, stroke: first.strokeColor }), columns: Math.min(row.length, MAX_COLUMNS) };
}

function bodyBand({ heightPx }: RenderSlide, body: readonly NodeInfo[]): PageStyle["band"] {
  const bounds = unionRect(body);
  if (!bounds) return undefined;
  const [top, bottom] = [bounds.y / heightPx, Math.min(bottomOf(bounds) / heightPx, BAND_BOTTOM_CAP)];
  return bottom > top ? { top, bottom } : undefined;
}
