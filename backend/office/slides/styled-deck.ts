/** A new presentation in a chosen style: a cover and a first page, both still without words. */
import { xmlTag } from "../../../ooxml/index.ts";
import {
  addLayout,
  applyThemeToArchive,
  createBlankPptx,
  layoutPartXml,
  openPptx,
  savePptx,
  setSlideLayout,
} from "../../../pptx-runtime/file/index.ts";
import { EMU_PER_PX } from "../../../shared/index.ts";
import type { Decoration, Frame, PageDesign, SlideStyle, TextPlace } from "../../../shared/slide-styles/index.ts";

const LAYOUT_PATH = "ppt/slideLayouts/slideLayout1.xml";
const MASTER_PATH = "ppt/slideMasters/slideMaster1.xml";
/** Of a font's size in px, as hundredths of a point. */
const FONT_UNITS_PER_PX = 75;

/** Layouts name a theme's first four colours by what they are for. */
const SCHEME_NAMES: Readonly<Record<string, string>> = { lt1: "bg1", dk1: "tx1", lt2: "bg2", dk2: "tx2" };

interface StyledDeck {
  readonly bytes: Uint8Array;
  /** What an agent has to know to go on in this style. */
  readonly notes: string;
}

export async function styledDeck(style: SlideStyle): Promise<StyledDeck> {
  const opened = await openPptx(await createBlankPptx(2));
  const { archive } = opened;
  applyThemeToArchive(opened, { ...style, name: style.name[0] });
  const cover = addLayout(archive, layoutXml("封面", style.cover, []), MASTER_PATH);
  if (!cover) throw new Error("A new presentation takes no second layout");
  setSlideLayout(opened, 0, cover);
  // Only now do the layouts get their placeholders, so that the pages stay empty for the agent's own texts.
  archive.writeText(cover, layoutXml("封面", style.cover, ["ctrTitle", "subTitle"]));
  archive.writeText(LAYOUT_PATH, layoutXml("标题和内容", style.page, ["title", "body"]));
  return { bytes: await savePptx(opened), notes: styleNotes(style) };
}

function styleNotes({ name, colors, majorFont, minorFont, cover, page }: SlideStyle): string {
  const place = ({ frame: [x, y, w, h], size, color, isCentered }: TextPlace) =>
    `x ${x}, y ${y}, w ${w}, h ${h}; ${size} px, ${colors[color]}${isCentered ? ", centred" : ""}`;
  const accents = Object.entries(colors).filter(([slot]) => slot.startsWith("accent"));
  return `The person chose its style, "${name[0]}". Page 1 is the cover and page 2 the first page after it; append_slide goes on with the look of page 2. Their backgrounds and decoration are there already: add none, and write nothing over the decoration.
- Cover: title at ${place(cover.title)}, bold; subtitle at ${place(cover.content)}.
- Every other page: title at ${place(page.title)}, bold; all else within ${place(page.content)} for running text.
- Fonts: ${majorFont} for titles, ${minorFont} for the rest, Microsoft YaHei for Chinese. Colours: text ${colors.dk1}, soft panels ${colors.lt2}, accents ${accents.map(([, color]) => color).join(" ")}, of which the first leads.`;
}

function layoutXml(name: string, { background, decorations, title, content }: PageDesign, types: string[]): string {
  const places = [title, content];
  const shapes = [
    ...decorations.map((decoration, index) => decorationXml(decoration, index + 2)),
    ...types.map((type, index) => placeholderXml(type, places[index] ?? title, index, decorations.length + index + 2)),
  ];
  const fill = xmlTag("p:bg", {}, xmlTag("p:bgPr", {}, `${fillXml(background)}<a:effectLst/>`));
  return layoutPartXml(name, shapes.join(""), { preserve: 1 }).replace("<p:spTree>", () => `${fill}<p:spTree>`);
}

function fillXml(slot: string): string {
  return xmlTag("a:solidFill", {}, xmlTag("a:schemeClr", { val: SCHEME_NAMES[slot] ?? slot }));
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

function placeholderXml(type: string, place: TextPlace, index: number, id: number): string {
  const isTitle = index === 0;
  const ph = xmlTag("p:ph", { type, idx: isTitle ? undefined : index });
  const label = isTitle ? "标题" : "内容";
  const names = `<p:nvSpPr><p:cNvPr id="${id}" name="${label}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr>${ph}</p:nvPr></p:nvSpPr>`;
  const font = xmlTag(
    "a:defRPr",
    { sz: place.size * FONT_UNITS_PER_PX, b: isTitle ? 1 : 0 },
    `${fillXml(place.color)}<a:latin typeface="+${isTitle ? "mj" : "mn"}-lt"/><a:ea typeface="+${isTitle ? "mj" : "mn"}-ea"/>`,
  );
  const level = xmlTag("a:lvl1pPr", { algn: place.isCentered ? "ctr" : "l", marL: 0, indent: 0 }, `<a:buNone/>${font}`);
  const text = `<p:txBody><a:bodyPr wrap="square" anchor="${isTitle ? "b" : "t"}"/>${xmlTag("a:lstStyle", {}, level)}<a:p/></p:txBody>`;
  return xmlTag("p:sp", {}, `${names}${xmlTag("p:spPr", {}, placeXml(place.frame))}${text}`);
}
