/**
 * Removes everything from a document's HTML that previews of workbooks don't need. Texts are already escaped, so this
 * is a second protection.
 */

/** Elements that are removed together with their content. Other unknown elements are replaced by their content. */
const BLOCKED = new Set(
  "script style link meta base iframe frame object embed template noscript foreignobject animate set audio video".split(
    " ",
  ),
);

const words = (list: string) => new Set(list.split(" "));
const ALLOWED = words(
  "section div span p br i table colgroup col thead tbody tr th td img " +
    "math mrow mi mn mo mfrac msup msub msubsup munder mover munderover msqrt mroot mtable mtr mtd " +
    "svg g path rect circle ellipse line polyline polygon defs lineargradient stop",
);

const ANYWHERE = words("class style id hidden role aria-label aria-hidden");
const BY_ELEMENT = new Map([
  ["td", words("rowspan colspan data-cell data-formula data-note")],
  ["th", words("scope")],
  ["img", words("src alt")],
  ["math", words("display")],
  ["mo", words("largeop stretchy")],
]);
const IN_DRAWINGS = words(
  "viewbox width height overflow preserveaspectratio d x y x1 y1 x2 y2 cx cy r rx ry points offset transform " +
    "gradienttransform fill fill-rule stroke stroke-width stroke-dasharray stroke-linecap stroke-linejoin stop-color " +
    "vector-effect pointer-events",
);
const SVG = "http://www.w3.org/2000/svg";

/** CSS that could run scripts or load files. Embedded pictures are allowed. */
const FORBIDDEN_STYLE =
  /@import[^;]*|expression\s*\([^)]*\)|javascript:|behavior\s*:[^;]*|-moz-binding\s*:[^;]*|url\((?!\s*["']?(?:data:image\/|#))[^)]*\)/gi;
const PICTURE_ADDRESS = /^data:image\/(?:png|jpe?g|gif|webp|bmp|svg\+xml)[;,]/i;

function safeStyle(css: string): string {
  return css.replace(FORBIDDEN_STYLE, "").replace(/;{2,}/g, ";");
}

function isAllowedAttribute({ localName, namespaceURI }: Element, name: string): boolean {
  return (
    ANYWHERE.has(name) ||
    (BY_ELEMENT.get(localName)?.has(name) ?? false) ||
    (namespaceURI === SVG && IN_DRAWINGS.has(name))
  );
}

/** The allowed value of an attribute, or undefined. */
function filterPreviewAttribute(name: string, value: string): string | undefined {
  if (name === "src") return PICTURE_ADDRESS.test(value.trim()) ? value.trim() : undefined;
  return name === "style" ? safeStyle(value) : value;
}

export interface SafeDocument {
  readonly styles: string;
  readonly body: HTMLElement;
}

export function sanitizePreviewHtml(html: string): SafeDocument {
  const page = new DOMParser().parseFromString(html, "text/html");
  const comments = page.createTreeWalker(page.body, NodeFilter.SHOW_COMMENT);
  const found: Node[] = [];
  while (comments.nextNode()) found.push(comments.currentNode);
  for (const comment of found) comment.parentNode?.removeChild(comment);
  for (const element of page.body.querySelectorAll("*")) {
    const name = element.localName.toLowerCase();
    if (BLOCKED.has(name)) element.remove();
    else if (!ALLOWED.has(name)) element.replaceWith(...element.childNodes);
    else {
      for (const { name: attribute, value } of [...element.attributes]) {
        const kept = isAllowedAttribute(element, attribute.toLowerCase())
          ? filterPreviewAttribute(attribute.toLowerCase(), value)
          : undefined;
        if (kept === undefined) element.removeAttribute(attribute);
        else if (kept !== value) element.setAttribute(attribute, kept);
      }
    }
  }
  const styles = Array.from(page.head.querySelectorAll("style"), ({ textContent }) => textContent ?? "");
  return { styles: safeStyle(styles.join("\n")), body: page.body };
}
