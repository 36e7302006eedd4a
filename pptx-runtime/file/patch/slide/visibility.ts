/** Writes the settings in a slide's root tag. Both are on by default, so they are only written to hide something. */
import { appendAttr, attrOfFirst, findStartTag, removeAttr, xmlBoolean } from "../../../../ooxml/index.ts";

function patchSwitch(prefix: string, name: string, hidden: boolean): string {
  const root = findStartTag(prefix, "p:sld");
  if (!root) return prefix;
  return hidden ? appendAttr(prefix, name, 0, root.start) : removeAttr(prefix, name, root.start);
}

/** Hides or shows the graphics of the slide's layout and master. */
export function patchSlideShowMasterSpXml(prefix: string, hidden: boolean): string {
  return patchSwitch(prefix, "showMasterSp", hidden);
}

/** Hides or shows the slide in the slide show. */
export function patchSlideHiddenXml(prefix: string, hidden: boolean): string {
  return patchSwitch(prefix, "show", hidden);
}

export function readSlideHiddenXml(prefix: string): boolean {
  return xmlBoolean(attrOfFirst(prefix, "p:sld", "show")) === false;
}
