/** Renders a prepared Word document, and corrects what the library can't do. */
import { renderAsync } from "docx-preview";
import { COUNTED_STYLE, FLOATING_MARK, type Floating, LABEL_STYLE } from "../../../ooxml/word/portable.ts";
import { PAPER_COLORS } from "../../rich-content/index.ts";
import { markComments, nameProposers } from "./reviewing.ts";

const CLASS_PREFIX = "docx-qv-preview";
const ENTRY_CLASS_PREFIX = `${CLASS_PREFIX}-toc-`;

const CONTENTS_TITLE = /^(目\s*录|目\s*次|(table of )?contents)$/i;
/**
 * The placeholder that programs write into a table of contents. Such a table is only filled when a word processor opens
 * the document.
 */
const CONTENTS_MARKER = /更新(域|目录)|update (the )?(field|table of contents)/i;
const HEADING_CLASS = new RegExp(`${CLASS_PREFIX}_heading([1-6])\\b`);
const ENTRY = `[class*="${ENTRY_CLASS_PREFIX}"], [class*="${CLASS_PREFIX}_toc"], a[href^="#"]`;

const textOf = (element: Element | null) => element?.textContent?.trim() ?? "";
const levelOf = (element: Element) => HEADING_CLASS.exec(element.className)?.[1];
const headingsOf = (root: Element) => [...root.querySelectorAll("article p")].filter(levelOf);

const LABEL = `.${CLASS_PREFIX}_${LABEL_STYLE}`;

const NON_BREAKING_HYPHEN = "\u2011";

const OPTIONS = {
  className: CLASS_PREFIX,
  // Suggested insertions and deletions are shown in the text, as in word processors.
  renderChanges: true,
  renderComments: true,
  // An alt chunk is a complete web page with scripts.
  renderAltChunks: false,
  // Object URLs would never be released.
  useBase64URL: true,
};

/**
 * The height of a single line in Word, in ems. The library would use the font size instead, and adds the minimum height
 * of a line to that.
 */
const LINE_HEIGHT = 1.25;

const MARGIN = 16;
/** The colour of changes without an author. */
const CHANGE_COLOR = "#c00000";

const ENTRY_INDENTS = [2, 3, 4, 5, 6].map(
  (level) => `body p.${ENTRY_CLASS_PREFIX}${level} { padding-left: ${level - 1}.5em }`,
);

/** The default margin of word processors, in points. */
const USUAL_MARGIN = 72;
const CELL_MARGIN = 5.4;

/** The default page format of word processors, for documents without one. Those written by programs often have none. */
const USUAL_PAPER = "width: 8.5in; min-height: 11in; padding: 1in";

/** The empty HTML document into which the pages are rendered. */
export const EMPTY_PAGE = `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:">
<style>
  html { overflow-y: scroll }
  ::-webkit-scrollbar { width: 10px; height: 10px }
  ::-webkit-scrollbar-thumb { border: 2px solid transparent; border-radius: 5px; background: #8888 content-box }
  body { margin: ${MARGIN}px ${MARGIN}px 0 }
  body .${CLASS_PREFIX}-wrapper { padding: 0; background: none }
  body .${CLASS_PREFIX}-wrapper > section.${CLASS_PREFIX} { ${USUAL_PAPER}; margin-bottom: 24px; box-shadow: 0 1px 4px #0002 }
  body ${LABEL}[style*="min-width"] { display: inline-block; text-indent: 0 }
  /* This element is the tab after a list label. */
  body ${LABEL}[style*="min-width"] > span { display: inline-block; width: 0.25em; height: 0; overflow: hidden }
  body :is(ins, ins *, del, del *) { color: var(--change, ${CHANGE_COLOR}) !important }
  body .${CLASS_PREFIX} p { min-height: 1lh }
  /* A text box whose letters are taller here keeps all its words. */
  body svg { overflow: visible }
  body svg > foreignObject > p { padding-inline: 7.2pt }
  body svg > foreignObject > p:first-child { padding-top: 3.6pt }
  body ins ${LABEL} { text-decoration: underline }
  body del ${LABEL} { text-decoration: line-through }
  body main > header { display: flex; flex-wrap: wrap; align-items: baseline; gap: 0 12px; margin-bottom: 10px; font: 14px sans-serif }
  body .${CLASS_PREFIX}_${COUNTED_STYLE} { display: none }
  body .${CLASS_PREFIX}-comment-ref { margin: 0 2px; padding: 0 3px; border-radius: 3px; background: #fff0c2; color: #7a5200; font: 10px sans-serif; cursor: help }
  body section > ol { padding: 0; list-style: none }
  body p[class^="${ENTRY_CLASS_PREFIX}"] { margin: 0.4em 0 }
  body p[class^="${ENTRY_CLASS_PREFIX}"] a { color: ${PAPER_COLORS.link}; text-decoration: none }
  ${ENTRY_INDENTS.join("\n")}
</style>`;

/**
 * Renders the pages of a document with their styles. The result isn't part of a page yet. Its links lead to places in
 * the document or to the web.
 */
export async function drawDocument(bytes: ArrayBuffer | Uint8Array): Promise<HTMLElement> {
  const root = document.createElement("main");
  await renderAsync(bytes, root, undefined, OPTIONS);
  // The library renders a non-breaking hyphen as an optional line break.
  for (const hyphen of root.querySelectorAll("wbr")) hyphen.replaceWith(NON_BREAKING_HYPHEN);
  for (const link of root.querySelectorAll("a")) {
    if (!/^(#|https?:\/\/)/i.test(link.getAttribute("href") ?? "")) link.removeAttribute("href");
  }
  for (const style of root.querySelectorAll("style")) style.textContent = withLineHeights(style.textContent);
  for (const line of root.querySelectorAll('[style*="line-height"]'))
    line.setAttribute("style", withLineHeights(line.getAttribute("style") ?? ""));
  for (const mark of root.querySelectorAll(`[id^="${FLOATING_MARK}"]`)) placePicture(mark);
  // Browsers don't render text within the element of a shape, so it is moved after it.
  for (const words of root.querySelectorAll("rect > foreignObject, ellipse > foreignObject"))
    words.parentElement?.after(words);
  // If a section ends before a paragraph with a page break, there would be an empty page between them.
  for (const page of root.querySelectorAll("section")) {
    if ([...page.querySelectorAll("article")].every((article) => !article.hasChildNodes())) page.remove();
  }
  for (const label of root.querySelectorAll<HTMLElement>(LABEL)) hangLabel(label);
  markComments(root, CLASS_PREFIX);
  fillDocxToc(root);
  nameProposers(root);
  return root;
}

function withLineHeights(css: string): string {
  return css
    .replace(/line-height: ?([\d.]+)(?=;|\s|$)/g, (_, lines) => `line-height: ${Number(lines) * LINE_HEIGHT}`)
    .replace(/line-height: ?calc\(100% \+ ([\d.]+pt)\)/g, `line-height: max(${LINE_HEIGHT}em, $1)`);
}

/** A list label to the left of its paragraph must not move the text. */
function hangLabel(label: HTMLElement): void {
  const outdent = -Number.parseFloat(label.closest("p")?.style.textIndent ?? "");
  if (outdent > 0) label.style.minWidth = `${outdent}pt`;
}

/** Positions the picture or text box after `mark`, which is removed. */
function placePicture(mark: Element): void {
  const { across, down, isWrapped, isBehind }: Floating = JSON.parse(mark.id.slice(FLOATING_MARK.length));
  const picture = mark.nextElementSibling?.querySelector("div");
  const page = mark.closest("section")?.style;
  mark.remove();
  if (!picture || !page) return;
  const left = Number.parseFloat(page.paddingLeft) || USUAL_MARGIN;
  const right = Number.parseFloat(page.paddingRight) || USUAL_MARGIN;
  const isFromPage = across.from === "page" || across.from === "leftMargin";
  const { style } = picture;
  const box = picture.querySelector("svg");
  if (box) Object.assign(style, { width: box.style.width, height: box.style.height });
  if (isWrapped) {
    // Text flows around the picture on one side only. This is the wider one.
    const offset = Math.max(0, across.offset - (isFromPage ? left : 0));
    const isOnRight = across.align
      ? /^(?:right|outside)$/.test(across.align)
      : offset > (Number.parseFloat(page.width) - left - right - Number.parseFloat(style.width)) / 2;
    const beyond = across.align ? "0pt" : `max(0pt, 100% - ${offset + Number.parseFloat(style.width)}pt)`;
    style.float = isOnRight ? "right" : "left";
    style.margin = isOnRight ? `0 ${beyond} 0 9pt` : `0 9pt 0 ${offset}pt`;
    return;
  }
  style.position = "absolute";
  if (isBehind) style.zIndex = "-1";
  const cell = picture.closest("td");
  if (cell) cell.style.position = "relative";
  const [start, end] = cell ? [CELL_MARGIN, CELL_MARGIN] : isFromPage ? [0, 0] : [left, right];
  if (across.align !== "right") style.left = `${start + across.offset}pt`;
  if (across.align === "right" || across.align === "center") style.right = `${end}pt`;
  if (across.align === "center") style.marginInline = "auto";
  // Vertical positions relative to the page are only known for headers. Elsewhere, the picture stays with its
  // paragraph.
  const isFromParagraph = down.from === "paragraph" || down.from === "line";
  if (isFromParagraph) style.marginTop = `${down.offset}pt`;
  else if (picture.closest("header") && !down.align) {
    style.top = `${down.offset + (down.from === "page" ? 0 : Number.parseFloat(page.paddingTop) || USUAL_MARGIN)}pt`;
  }
}

/** The text of a heading without its number. */
function titleOf(heading: Element): string {
  return textOf(heading)
    .slice(textOf(heading.querySelector(LABEL)).length)
    .trim();
}

/** The text of a heading without suggested deletions. */
function staying(heading: Element): string {
  const copy = heading.cloneNode(true) as Element;
  for (const leaving of copy.querySelectorAll(`del, .${CLASS_PREFIX}-comment-ref`)) leaving.remove();
  return textOf(copy);
}

function findTocHeading(root: Element): Element | undefined {
  const headings = headingsOf(root).filter((heading) => levelOf(heading) === "1");
  return (
    headings.find((heading) => CONTENTS_TITLE.test(titleOf(heading))) ??
    headings.find((heading) => CONTENTS_MARKER.test(textOf(heading.nextElementSibling)))
  );
}

function hasEntries({ nextElementSibling: next }: Element): boolean {
  const isEntry = next?.matches(ENTRY) || next?.querySelector(ENTRY);
  return Boolean(isEntry && textOf(next) && !CONTENTS_MARKER.test(textOf(next)));
}

function fillDocxToc(root: Element): void {
  const contents = findTocHeading(root);
  if (!contents || hasEntries(contents)) return;
  const headings = headingsOf(root).filter((heading) => heading !== contents && staying(heading));
  const entries = headings.map((heading, index) => {
    const textContent = staying(heading);
    heading.id ||= `${textContent.replace(/\s+/g, "-")}-${index + 1}`;
    const entry = Object.assign(document.createElement("p"), { className: ENTRY_CLASS_PREFIX + levelOf(heading) });
    entry.append(Object.assign(document.createElement("a"), { href: `#${heading.id}`, textContent }));
    return entry;
  });
  contents.after(...entries);
}
