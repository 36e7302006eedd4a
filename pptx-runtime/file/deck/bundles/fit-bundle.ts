/** Fits a copied slide and its layout to a deck of another size. */
import { compact, mapValues } from "../../../../shared/index.ts";
import { LAYOUT_PART_RE, MASTER_PART_RE, type SlideSize } from "../../package/index.ts";
import type { SlideBundle } from "./bundle.ts";
import { fitBetween, fitPage } from "./fit-page.ts";

/** Fits the slide. Placeholders that inherit their position from a layout of the target deck still do so. */
export function fitSlideBundle(bundle: SlideBundle, size: SlideSize): SlideBundle {
  const { slideSize: from, chain } = bundle;
  if (!from || (from.cx === size.cx && from.cy === size.cy)) return bundle;
  const fit = fitBetween(from, size);
  const isTemplate = (path: string) => LAYOUT_PART_RE.test(path) || MASTER_PART_RE.test(path);
  const fitPart = (base64: string, path: string) =>
    isTemplate(path) ? Buffer.from(fitPage(Buffer.from(base64, "base64").toString(), fit)).toString("base64") : base64;
  return compact({
    ...bundle,
    slideSize: size,
    slideXml: fitPage(bundle.slideXml, fit),
    chain: chain && { ...chain, parts: mapValues(chain.parts, fitPart) },
  });
}
