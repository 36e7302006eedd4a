/** Plans the changes that give a slide exactly the wanted footer, date and number. */
import {
  escapeXmlText,
  findElement,
  findElements,
  replaceElements,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { type HeaderFooterState, readHeaderFooter } from "../../deck/index.ts";
import {
  elementDurableId,
  FOOTER_TYPES,
  isShapeElement,
  type OpenedPptx,
  type PlaceholderMap,
  resolvePlaceholderTransform,
  type SlideElement,
  type SlideModel,
  type SlideParseContext,
} from "../../model/index.ts";
import type { SlideSize } from "../../package/index.ts";
import { newCNvPrXml, offsetXml } from "../../patch/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { newGuid } from "../../xml/index.ts";
import { type CopiedElement, copyElementData } from "../clipboard/copy.ts";

type FooterType = (typeof FOOTER_TYPES)[number];

export interface HeaderFooterEdits {
  /** The ids of the elements to remove. */
  readonly removed: string[];
  /** The placeholders with a new text. `srcRun` is the run of the first paragraph whose format the text gets. */
  readonly rewritten: { readonly id: string; readonly text: string; readonly srcRun: number }[];
  /** The placeholders to paste. */
  readonly added: CopiedElement[];
}

/** The usual position of footers, relative to the slide. */
const TOP = 0.927;
const HEIGHT = 0.053;
const USUAL: Record<FooterType, { name: string; idx: number; left: number; width: number; align: string }> = {
  dt: { name: "Date Placeholder", idx: 10, left: 0.069, width: 0.225, align: "l" },
  ftr: { name: "Footer Placeholder", idx: 11, left: 0.331, width: 0.338, align: "ctr" },
  sldNum: { name: "Slide Number Placeholder", idx: 12, left: 0.706, width: 0.225, align: "r" },
};

export function headerFooterEdits(opened: OpenedPptx, slide: SlideModel, wanted: HeaderFooterState): HeaderFooterEdits {
  const { archive, deck } = opened;
  const inherited = slideInheritanceCtx(archive, slide.path);
  const present = readHeaderFooter(slide);
  const edits: HeaderFooterEdits = { removed: [], rewritten: [], added: [] };
  const settle = (type: FooterType, text: string | null, isAsWanted: boolean, field?: string) => {
    const shapes = slide.elements.filter(isShapeElement).filter(({ placeholder }) => placeholder === type);
    const shape = shapes.at(-1);
    const runs = shape?.text?.paragraphs[0]?.runs ?? [];
    if (!text) edits.removed.push(...shapes.map(idOf));
    else if (!shape) edits.added.push(placeholderFor(type, text, field, inherited, deck.size));
    else if (isAsWanted) return;
    else if (field) {
      edits.removed.push(idOf(shape));
      edits.added.push(withField(copyElementData(opened, slide, shape), text, field));
    } else {
      // The text must not get the format of a field, since a date would still update itself then.
      edits.rewritten.push({ id: idOf(shape), text, srcRun: runs.findIndex((run) => !run.field) });
    }
  };
  settle("ftr", wanted.footer, wanted.footer === present.footer);
  settle("sldNum", wanted.slideNum ? "‹#›" : null, present.slideNum, "slidenum");
  // A date that updates itself only has the text of the day when it was written, so that isn't compared.
  const { dateField } = wanted;
  const hasDate = dateField === present.dateField && (dateField !== undefined || wanted.date === present.date);
  settle("dt", wanted.date, hasDate, dateField);
  return edits;
}

/** Replaces the text of a copied placeholder by a field. */
function withField(copied: CopiedElement, text: string, field: string): CopiedElement {
  const [first] = findElements(copied.xml, "a:p");
  const paragraph = first ? sliceSpan(copied.xml, first) : "";
  const part = (name: string) => {
    const span = findElement(paragraph, name);
    return span ? sliceSpan(paragraph, span) : "";
  };
  const run = fieldXml(field, `${part("a:rPr")}<a:t>${escapeXmlText(text)}</a:t>`);
  const written = `<a:p>${part("a:pPr")}${run}${part("a:endParaRPr")}</a:p>`;
  return { ...copied, xml: replaceElements(copied.xml, "a:p", (_, index) => (index === 0 ? written : "")) };
}

function fieldXml(type: string, content: string): string {
  return xmlTag("a:fld", { id: newGuid(), type }, content);
}

const idOf = (element: SlideElement) => elementDurableId(element) ?? element.id;

function placeholderFor(
  type: FooterType,
  text: string,
  field: string | undefined,
  { layoutPlaceholders: layout, masterPlaceholders: master }: SlideParseContext,
  { cx, cy }: SlideSize,
): CopiedElement {
  const { name, left, width, align, ...usual } = USUAL[type];
  const onLayout = layout?.entries.find((entry) => entry.type === type);
  const idx = onLayout ? onLayout.idx || undefined : freeIdx(usual.idx, layout);
  // If the layout has a position for it, it also has a format.
  const isPlaced = onLayout && resolvePlaceholderTransform(layout, master, type, onLayout.idx);
  const place = { x: left * cx, y: TOP * cy, cx: width * cx, cy: HEIGHT * cy };
  const [spPr, bodyPr, pPr, rPr] = isPlaced
    ? ["<p:spPr/>", "<a:bodyPr/>", "", ""]
    : [
        `<p:spPr><a:xfrm>${offsetXml(place)}</a:xfrm></p:spPr>`,
        '<a:bodyPr anchor="ctr"/>',
        `<a:pPr algn="${align}"/>`,
        '<a:rPr sz="1200"><a:solidFill><a:srgbClr val="7F7F7F"/></a:solidFill></a:rPr>',
      ];
  const content = `${rPr}<a:t>${escapeXmlText(text)}</a:t>`;
  const run = field ? fieldXml(field, content) : `<a:r>${content}</a:r>`;
  const xml =
    `<p:sp><p:nvSpPr>${newCNvPrXml(2, name)}<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>` +
    `<p:nvPr>${xmlTag("p:ph", { type, sz: "quarter", idx })}</p:nvPr></p:nvSpPr>${spPr}` +
    `<p:txBody>${bodyPr}<a:lstStyle/><a:p>${pPr}${run}</a:p></p:txBody></p:sp>`;
  return { xml, rels: [] };
}

/**
 * A free placeholder index. With an index that the layout uses for another placeholder, this one would inherit its
 * format.
 */
function freeIdx(usual: number, layout: PlaceholderMap | undefined): number {
  const isTaken = layout?.entries.some(({ idx }) => idx === String(usual));
  return isTaken ? freeIdx(usual + FOOTER_TYPES.length, layout) : usual;
}
