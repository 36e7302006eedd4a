import type { XmlElement } from "../xml/index.ts";
import { statedLook } from "./look.ts";

/** Elements that only hold what is on the page: content controls, and marks for other programs. */
const HOLDERS = new Set(["w:sdt", "w:sdtContent", "w:customXml", "w:smartTag"]);

/** What an element holds, with the holders opened. Of what stands there twice, for new and old programs, once. */
export function* contentOf(element: XmlElement | undefined, choose = newerForm): Generator<XmlElement> {
  for (const child of element?.children ?? []) {
    if (HOLDERS.has(child.name)) yield* contentOf(child, choose);
    else if (child.name === "mc:AlternateContent") yield* contentOf(choose(child), choose);
    else yield child;
  }
}

/** What other programs can't show, Word shows itself in its newer form. This reader knows that of drawings and texts. */
const KNOWN = /^(?:w:|m:oMath)/;

function newerForm(element: XmlElement): XmlElement | undefined {
  return (
    element.all("mc:Choice").find(({ children }) => children.some(({ name }) => KNOWN.test(name))) ??
    element.child("mc:Fallback")
  );
}

/** For programs that draw the pictures and boxes of older ones. */
export function olderForm(element: XmlElement): XmlElement | undefined {
  const older = element.child("mc:Fallback");
  return older?.children.length ? older : newerForm(element);
}

/** Words that are to stay, and are to be seen. */
export function hasWords(element: XmlElement): boolean {
  return [...contentOf(element)].some((child) => {
    if (child.name === "w:t" || child.name === "w:sym") return child.name === "w:sym" || child.text.trim() !== "";
    return child.name !== "w:txbxContent" && !statedLook(child.child("w:rPr")).isHidden && hasWords(child);
  });
}
