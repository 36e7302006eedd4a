/** The public methods that each kind of view may call. */
import type { SlidesMethod } from "../../../../pptx-runtime/contract/index.ts";
import type { Permission } from "../../../../pptx-runtime/workspace/index.ts";

const methods = (...names: SlidesMethod[]): ReadonlySet<SlidesMethod> => new Set(names);

/** The method by which a page opens its document. It needs no revision, since the page gets the present document. */
export const OPENS_PRESENT = "consumePendingOpen";

export const AUDIENCE_SNAPSHOT_METHODS = methods("getRenderSlides", "getTransition", "getAnimations", "getShapeKeys");

const AUDIENCE_READS = methods(
  ...AUDIENCE_SNAPSHOT_METHODS,
  "getLanguage",
  "getTheme",
  "audienceReady",
  "privateFontFaces",
  "privateFontData",
  "getMediaData",
);

/** The methods that an audience may call, together with resume. */
export const AUDIENCE_PUBLIC_API_METHODS = methods(...AUDIENCE_READS, "audienceNav");

const PUBLIC_API_READ_METHODS = methods(
  ...AUDIENCE_READS,
  "clipboardExternal",
  "getRecentFiles",
  "getSlideSize",
  "isDirty",
  "getSections",
  "getNotes",
  "getComments",
  "hasThreadedComments",
  "getLink",
  "getSlideLinks",
  "getRunLinks",
  "getEditableTexts",
  "getSearchableTexts",
  "installedFontFamilies",
  "getHeaderFooter",
  "getChartData",
  "getLayouts",
  "masterEnter",
  "masterOpen",
  "getChartColorSchemes",
  "getThemeColors",
  "getAiSettings",
  "aiBrwStatus",
  "brwStatus",
  "cloudGenStatus",
);

const PUBLIC_API_SAVE_METHODS = methods(
  "save",
  "saveAs",
  "pickExportDir",
  "exportImages",
  "pickExportPdfPath",
  "exportPdf",
  "printSlides",
);

const PUBLIC_API_VIEW_METHODS = methods(
  "setShowFullScreen",
  "nativeClipboard",
  "presenterStart",
  "presenterSync",
  "presenterInk",
  "presenterSwap",
  "presenterEnd",
  "audienceNav",
);

/**
 * The methods with large payloads, since these contain pictures. That of `copySlide` contains one of each slide, at
 * twice its size.
 */
export const PUBLIC_API_LARGE_PAYLOAD_METHODS = methods(
  "addImageBytes",
  "replacePictureBytes",
  "addInk",
  "exportImages",
  "exportPdf",
  "printSlides",
  "localGeneratePage",
  "landGeneratedPages",
  "copySlide",
);

export function permissionFor(method: SlidesMethod): Permission {
  if (PUBLIC_API_SAVE_METHODS.has(method)) return "save";
  if (PUBLIC_API_READ_METHODS.has(method)) return "read";
  return PUBLIC_API_VIEW_METHODS.has(method) ? "manage-views" : "write";
}
