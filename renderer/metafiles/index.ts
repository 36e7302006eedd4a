/** Windows metafiles (EMF, EMF+ and WMF, also compressed) become pictures that a page can show. */
export { isMetafileType, playMetafile } from "./convert.ts";
export { drawMetafile, metafileToDataUrl } from "./in-page.ts";
export type { MetafileConvertOptions, MetafileHost } from "./target.ts";
