import type { XmlElement } from "../xml/index.ts";
import { statedLook } from "./look.ts";

/** Elements without a meaning of their own, such as content controls and custom XML. */
const HOLDERS = new Set(["w:sdt", "w:sdtContent", "w:customXml", "w:smartTag"]);

/**
 * The children of an element. Containers are replaced by their content, and of alternatives for new and old programs
 * only one is returned.
 */
export function* contentOf(element: XmlElement | undefined, choose = newerForm): Generator<XmlElement> {
  for (const child of element?.children ?? []) {
    if (HOLDERS.has(child.name)) yield* contentOf(child, choose);
    else if (child.name === "mc:AlternateContent") yield* contentOf(choose(child), choose);
    else yield child;
  }
}

/**
 * Matches content that this reader supports. If the newer alternative has something else, Word shows it, but this
 * reader uses the older one.
 */
const KNOWN = /^(?:w:|m:oMath)/;

function newerForm(element: XmlElement): XmlElement | undefined {
  return (
    element.all("mc:Choice").find(({ children }) => children.some(({ name }) => KNOWN.test(name))) ??
    element.child("mc:Fallback")
  );
}

/** The older alternative, which contains pictures and boxes that other programs can display. */
export function olderForm(element: XmlElement): XmlElement | undefined {
  const older = element.child("mc:Fallback");
  return older?.children.length ? older : newerForm(element);
}

/** Whether an element has visible text that isn't suggested for deletion. */
export function hasWords(element: XmlElement): boolean {
  return [...contentOf(element)].some((child) => {
    if (child.name === "w:sym") return true;
    if (child.name === "w:t") return child.text.trim() !== "";
    return child.name !== "w:txbxContent" && !statedLook(child.child("w:rPr")).isHidden && hasWords(child);
  });
}
