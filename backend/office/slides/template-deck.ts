/** Builds a style's template presentation: a page for each role, with empty text placeholders. */
import { rewriteElement, setAttr, xmlTag } from "../../../ooxml/index.ts";
import {
  addLayout,
  appendRawElements,
  applyThemeToArchive,
  createBlankPptx,
  layoutPartXml,
  openPptx,
  savePptx,
  setSlideLayout,
} from "../../../pptx-runtime/file/index.ts";
import { EMU_PER_PX } from "../../../shared/index.ts";
import type {
  ColorSlot,
  Decoration,
  Frame,
  PageDesign,
  SlideStyle,
  TextPlace,
} from "../../../shared/slide-styles/index.ts";

const MASTER_PATH = "ppt/slideMasters/slideMaster1.xml";
const THEME_PATH = "ppt/theme/theme1.xml";
const PAGE_LAYOUT_PATH = "ppt/slideLayouts/slideLayout1.xml";
/** The number of hundredths of a point in a pixel, for font sizes. */
const FONT_UNITS_PER_PX = 75;
/** The colour map of a dark style, on which text that a person adds is light as well. */
const DARK_COLOR_MAP = { bg1: "dk1", tx1: "lt1", bg2: "dk2", tx2: "lt2" };

/** The index of each role's page. A deck that isn't composed starts with the first two. */
export const ROLE_PAGES = { cover: 0, content: 1, toc: 2, section: 3, closing: 4 } as const;
type Role = keyof typeof ROLE_PAGES;

/** The footer below the content in pixels. It is as wide as the content and the title. */
const FOOTER = { y: 672, height: 28, numberWidth: 120, size: 14 };

interface Slot {
  readonly type: "ctrTitle" | "title" | "subTitle" | "body" | "ftr" | "sldNum";
  readonly place: TextPlace;
  readonly isRight?: boolean;
  /** Whether the text is a list, in which each paragraph is a point. */
  readonly isList?: boolean;
}

/**
 * A list on its own page, in pixels. It has the same spacing as composed lists. `levels` has the font sizes of lower
 * levels, relative to the first one.
 */
const LIST = { size: 28, indent: 32, spacing: [28, 12, 12], levels: [1, 0.86, 0.78] };

interface Layout {
  readonly name: string;
  readonly design: PageDesign;
  readonly slots: readonly Slot[];
}

export async function templateDeck(style: SlideStyle): Promise<Uint8Array> {
  const opened = await openPptx(await createBlankPptx(Object.keys(ROLE_PAGES).length));
  const { archive } = opened;
  const rewrite = (path: string, change: (xml: string) => string) =>
    archive.writeText(path, change(archive.readText(path) ?? ""));
  applyThemeToArchive(opened, { ...style, name: style.name[0] });
  rewrite(THEME_PATH, (xml) => withChineseFonts(xml, style.chineseFonts));
  if (style.isDark) rewrite(MASTER_PATH, withDarkColors);

  const { page, ...others } = layoutsOf(style);
  const placed = [
    { ...page, path: PAGE_LAYOUT_PATH, roles: ["content", "toc"] },
    { ...others.cover, path: addLayout(archive, layoutXml(others.cover), MASTER_PATH), roles: ["cover", "closing"] },
    { ...others.section, path: addLayout(archive, layoutXml(others.section), MASTER_PATH), roles: ["section"] },
  ] satisfies (Layout & { path: string | undefined; roles: Role[] })[];
  for (const { path = "", roles, ...layout } of placed) {
    for (const role of roles) {
      // While the layout has no placeholders, the page doesn't get any with their own positions.
      setSlideLayout(opened, ROLE_PAGES[role], path);
      appendRawElements(opened, ROLE_PAGES[role], layout.slots.map(emptySlotXml));
    }
    archive.writeText(path, layoutXml(layout, layout.slots));
  }
  return savePptx(opened);
}

function layoutsOf({ cover, section, page, isDark }: SlideStyle): Record<"cover" | "section" | "page", Layout> {
  const color: ColorSlot = isDark ? "lt2" : "dk1";
  const [x, , width] = page.content.frame;
  const [left, right] = [Math.min(x, page.title.frame[0]), x + width - FOOTER.numberWidth];
  const footer = (from: number, to: number): TextPlace => ({
    frame: [from, FOOTER.y, to - from, FOOTER.height],
    size: FOOTER.size,
    color,
  });
  return {
    cover: {
      name: "封面",
      design: cover,
      slots: [
        { type: "ctrTitle", place: cover.title },
        { type: "subTitle", place: cover.content },
        { type: "body", place: cover.note },
      ],
    },
    section: {
      name: "章节",
      design: section,
      slots: [
        { type: "title", place: section.title },
        { type: "body", place: section.content },
        { type: "body", place: section.note },
      ],
    },
    page: {
      name: "标题和内容",
      design: page,
      slots: [
        { type: "title", place: page.title },
        { type: "body", place: { ...page.content, size: LIST.size }, isList: true },
        { type: "ftr", place: footer(left, right - FOOTER.numberWidth) },
        { type: "sldNum", place: footer(right, right + FOOTER.numberWidth), isRight: true },
      ],
    },
  };
}

function withChineseFonts(themeXml: string, [titles, texts]: SlideStyle["chineseFonts"]): string {
  const withFont = (xml: string, fonts: string, typeface: string) =>
    rewriteElement(xml, fonts, (font) => rewriteElement(font, "a:ea", (ea) => setAttr(ea, "typeface", typeface)));
  return withFont(withFont(themeXml, "a:majorFont", titles), "a:minorFont", texts);
}

function withDarkColors(masterXml: string): string {
  return rewriteElement(masterXml, "p:clrMap", (map) =>
    Object.entries(DARK_COLOR_MAP).reduce((xml, [name, slot]) => setAttr(xml, name, slot), map),
  );
}

function layoutXml({ name, design }: Layout, slots: readonly Slot[] = []): string {
  const { background, decorations } = design;
  const shapes = [
    ...decorations.map((decoration, index) => decorationXml(decoration, index + 2)),
    ...slots.map((slot, index) => slotXml(slot, index, decorations.length + index + 2)),
  ];
  const fill = xmlTag("p:bg", {}, xmlTag("p:bgPr", {}, `${fillXml(background)}<a:effectLst/>`));
  return layoutPartXml(name, shapes.join(""), { preserve: 1 }).replace("<p:spTree>", () => `${fill}<p:spTree>`);
}

function fillXml(slot: ColorSlot): string {
  return xmlTag("a:solidFill", {}, xmlTag("a:schemeClr", { val: slot }));
}

function placeXml([x, y, width, height]: Frame): string {
  const emu = (px: number) => px * EMU_PER_PX;
  return xmlTag(
    "a:xfrm",
    {},
    xmlTag("a:off", { x: emu(x), y: emu(y) }) + xmlTag("a:ext", { cx: emu(width), cy: emu(height) }),
  );
}

function decorationXml({ kind, frame, fill }: Decoration, id: number): string {
  const names = `<p:nvSpPr><p:cNvPr id="${id}" name="装饰 ${id - 1}"/><p:cNvSpPr/><p:nvPr userDrawn="1"/></p:nvSpPr>`;
  const geometry = xmlTag("a:prstGeom", { prst: kind }, "<a:avLst/>");
  const look = xmlTag("p:spPr", {}, `${placeXml(frame)}${geometry}${fillXml(fill)}<a:ln><a:noFill/></a:ln>`);
  return xmlTag("p:sp", {}, `${names}${look}`);
}

const SLOT_NAMES = { ctrTitle: "标题", title: "标题", subTitle: "副标题", body: "文本", ftr: "页脚", sldNum: "页码" };

function placeholderXml({ type }: Slot, index: number, id: number, rest: string): string {
  const isTitle = index === 0;
  const ph = xmlTag("p:ph", {
    type,
    ...(type === "ftr" || type === "sldNum" ? { sz: "quarter" } : {}),
    idx: isTitle ? undefined : index,
  });
  const locks = '<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>';
  return `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${SLOT_NAMES[type]} ${id}"/>${locks}<p:nvPr>${ph}</p:nvPr></p:nvSpPr>${rest}</p:sp>`;
}

function slotXml(slot: Slot, index: number, id: number): string {
  const { type, place } = slot;
  const isLow = index === 0 && !place.isAtTop;
  const bodyPr = xmlTag(
    "a:bodyPr",
    { wrap: "square", lIns: 0, tIns: 0, rIns: 0, bIns: 0, anchor: isLow ? "b" : "t" },
    "<a:normAutofit/>",
  );
  const text = `<p:txBody>${bodyPr}${listStyleXml(slot, index)}${contentXml(type)}</p:txBody>`;
  return placeholderXml(slot, index, id, `${xmlTag("p:spPr", {}, placeXml(place.frame))}${text}`);
}

function listStyleXml({ place, isRight, isList }: Slot, index: number): string {
  const isTitle = index === 0;
  const face = isTitle ? "mj" : "mn";
  const fontXml = (share: number) =>
    xmlTag(
      "a:defRPr",
      { sz: Math.round(share * place.size) * FONT_UNITS_PER_PX, b: isTitle ? 1 : 0 },
      `${fillXml(place.color)}<a:latin typeface="+${face}-lt"/><a:ea typeface="+${face}-ea"/>`,
    );
  const algn = place.isCentered ? "ctr" : isRight ? "r" : "l";
  const indent = isList ? LIST.indent * EMU_PER_PX : 0;
  const spacingXml = (px = 0) => xmlTag("a:spcBef", {}, xmlTag("a:spcPts", { val: px * FONT_UNITS_PER_PX }));
  const bullet = isList
    ? `<a:buClr><a:schemeClr val="accent1"/></a:buClr><a:buFont typeface="Arial"/><a:buChar char="•"/>`
    : "<a:buNone/>";
  const levels = (isList ? LIST.levels : [1]).map((share, at) =>
    xmlTag(
      `a:lvl${at + 1}pPr`,
      { algn, marL: (at + 1) * indent, indent: -indent },
      `${isList ? spacingXml(LIST.spacing[at]) : ""}${bullet}${fontXml(share)}`,
    ),
  );
  return xmlTag("a:lstStyle", {}, levels.join(""));
}

/**
 * An empty placeholder that inherits its position and looks from the layout. Footers name theirs themselves, since some
 * programs look for them only on the slide.
 */
function emptySlotXml(slot: Slot, index: number): string {
  const style = slot.type === "ftr" ? listStyleXml(slot, index) : "<a:lstStyle/>";
  const text = `<p:txBody><a:bodyPr><a:normAutofit/></a:bodyPr>${style}${contentXml(slot.type)}</p:txBody>`;
  return placeholderXml(slot, index, index + 2, `<p:spPr/>${text}`);
}

function contentXml(type: Slot["type"]): string {
  if (type !== "sldNum") return "<a:p/>";
  return '<a:p><a:fld id="{6B1C2E57-4F0A-4D0E-9A35-0C7E3B6D2F11}" type="slidenum"><a:rPr lang="zh-CN"/><a:t>‹#›</a:t></a:fld></a:p>';
}
