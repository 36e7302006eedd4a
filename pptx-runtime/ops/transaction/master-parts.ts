/** Writes edited masters and layouts to the package. Ops only edit their parsed records. */
import { materializeSlide, patchSlideXml } from "../../file/index.ts";
import type { OpContext } from "../op.ts";

/** Writes the changed masters and layouts, and reads every slide again, since slides inherit from them. */
export function flushTouchedParts(ctx: OpContext): void {
  if (ctx.touchedParts.size === 0) return;
  writeTouchedParts(ctx);
  for (const index of ctx.opened.deck.slides.keys()) materializeSlide(ctx.opened, index);
}

/**
 * Runs work that may rewrite masters and layouts in the package itself, such as resizing the deck. It must see the
 * edits made so far, and an older parsed record must not overwrite its result.
 */
export function withPartsInPackage<T>(ctx: OpContext, work: () => T): T {
  writeTouchedParts(ctx);
  const { entries } = ctx.opened.archive;
  const earlier = entries.clone();
  const result = work();
  for (const path of ctx.parts.keys()) if (entries.get(path) !== earlier.get(path)) ctx.parts.delete(path);
  return result;
}

function writeTouchedParts({ opened, parts, touchedParts }: OpContext): void {
  for (const path of touchedParts) {
    const part = parts.get(path);
    if (part) opened.archive.writeText(path, patchSlideXml(part));
  }
}
