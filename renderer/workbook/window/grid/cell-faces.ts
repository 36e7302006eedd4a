/** Some fonts are named by the page's own texts too. Where they are missing, only cells are drawn with what stands in. */
import { DEFAULT_FONTFACE_PLANE } from "@univerjs/engine-render";
import { rewriteFontFamilyList } from "../../fonts/index.ts";

/** The grid puts these behind the font of every cell. */
const FALLBACKS = `, ${DEFAULT_FONTFACE_PLANE}`;
const STYLE_AND_SIZE = /^.*?\d(?:pt|px) /;

export function withCellFace(font: string, rewrite = rewriteFontFamilyList): string {
  const [own, ...others] = font.split(FALLBACKS);
  const [before] = STYLE_AND_SIZE.exec(font) ?? [];
  if (!own || others.length === 0 || before === undefined) return font;
  return [before + rewrite(own.slice(before.length)), ...others].join(FALLBACKS);
}

/** The grid measures and draws on canvases that it makes where it needs them. */
export function drawCellFaces(): void {
  const prototype = CanvasRenderingContext2D.prototype;
  const own = Object.getOwnPropertyDescriptor(prototype, "font");
  if (!own?.set) return;
  const { set } = own;
  Object.defineProperty(prototype, "font", {
    ...own,
    set(this: CanvasRenderingContext2D, font: string) {
      set.call(this, withCellFace(font));
    },
  });
}
