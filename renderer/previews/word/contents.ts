/** A table of contents is a field that a word processor fills. A document that none has opened has only its heading. */

export const CLASS_PREFIX = "docx-qv-preview";
export const ENTRY_CLASS_PREFIX = `${CLASS_PREFIX}-toc-`;

const CONTENTS_TITLE = /^(目\s*录|目\s*次|(table of )?contents)$/i;
/** What generators leave in the empty field. */
const CONTENTS_MARKER = /更新(域|目录)|update (the )?(field|table of contents)/i;
const HEADING_CLASS = new RegExp(`${CLASS_PREFIX}_heading([1-6])\\b`);
const ENTRY = `[class*="${ENTRY_CLASS_PREFIX}"], [class*="${CLASS_PREFIX}_toc"], a[href^="#"]`;

const textOf = (element: Element | null) => element?.textContent?.trim() ?? "";
const levelOf = (element: Element) => HEADING_CLASS.exec(element.className)?.[1];
const headingsOf = (root: Element) => [...root.querySelectorAll("article p")].filter(levelOf);

function findTocHeading(root: Element): Element | undefined {
  const headings = headingsOf(root).filter((heading) => levelOf(heading) === "1");
  return (
    headings.find((heading) => CONTENTS_TITLE.test(textOf(heading))) ??
    headings.find((heading) => CONTENTS_MARKER.test(textOf(heading.nextElementSibling)))
  );
}

function hasEntries({ nextElementSibling: next }: Element): boolean {
  const isEntry = next?.matches(ENTRY) || next?.querySelector(ENTRY);
  return Boolean(isEntry && textOf(next) && !CONTENTS_MARKER.test(textOf(next)));
}

export function fillDocxToc(root: Element): void {
  const contents = findTocHeading(root);
  if (!contents || hasEntries(contents)) return;
  const headings = headingsOf(root).filter((heading) => heading !== contents && textOf(heading));
  const entries = headings.map((heading, index) => {
    const textContent = textOf(heading);
    heading.id ||= `${textContent.replace(/\s+/g, "-")}-${index + 1}`;
    const entry = Object.assign(document.createElement("p"), { className: ENTRY_CLASS_PREFIX + levelOf(heading) });
    entry.append(Object.assign(document.createElement("a"), { href: `#${heading.id}`, textContent }));
    return entry;
  });
  contents.after(...entries);
}
