/**
 * Reads slides only when they are needed. Most slides of a deck are never looked at, or not immediately. Such a slide
 * is read when a field other than its path is first accessed, and is an ordinary record from then on.
 */
import { findStartTag, isSurelyWellFormed } from "../../../ooxml/index.ts";
import type { SlideModel } from "../model/index.ts";
import type { PackageArchive } from "../package/index.ts";

/** The fields that reading a slide can set. */
const READ_FIELDS = Object.keys({
  originalXml: true,
  bodyPrefix: true,
  bodySuffix: true,
  elements: true,
  controls: true,
  layoutPath: true,
  masterPath: true,
  background: true,
  bgOwn: true,
  masterSpHidden: true,
  decorations: true,
} satisfies Record<Exclude<keyof SlideModel, "path" | "structureDirty">, true>);

/** Matches relationships to parts that may be damaged, or too large. */
const RISKY_RELATIONSHIP = /\/(?:chart|chartEx|diagram\w+|vmlDrawing)$/;

const unread = new WeakSet<SlideModel>();

/** Tells whether a slide is unread, and so unchanged. */
export function isUnread(slide: SlideModel): boolean {
  return unread.has(slide);
}

/** Whether reading a slide can't fail, once another on its layout has been read. */
export function canWait(archive: PackageArchive, slidePath: string, slideXml: string): boolean {
  return (
    findStartTag(slideXml, "p:spTree")?.kind === "open" &&
    isSurelyWellFormed(slideXml) &&
    ![...archive.readRels(slidePath).values()].some(({ type }) => RISKY_RELATIONSHIP.test(type))
  );
}

export function unreadSlide(path: string, read: () => SlideModel): SlideModel {
  const slide: SlideModel = { path, originalXml: "", bodyPrefix: "", bodySuffix: "", elements: [] };
  const become = () => {
    const model = read();
    unread.delete(slide);
    for (const field of READ_FIELDS) Reflect.deleteProperty(slide, field);
    Object.assign(slide, model);
  };
  for (const field of READ_FIELDS) {
    Object.defineProperty(slide, field, {
      configurable: true,
      enumerable: true,
      get() {
        become();
        return Reflect.get(slide, field);
      },
      set(value) {
        become();
        Reflect.set(slide, field, value);
      },
    });
  }
  unread.add(slide);
  return slide;
}
