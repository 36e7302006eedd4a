/** The methods that read the document. */
import { z } from "zod";
import {
  animationItem,
  args,
  bodyText,
  boundedString,
  chartData,
  color,
  colorsByPosition,
  comments,
  editableText,
  emptyArgs,
  emuPoint,
  failureText,
  filePath,
  finiteNumber,
  flag,
  headerFooter,
  nonNegativeInteger as index,
  jsonValue,
  label,
  linkTarget,
  list,
  longText,
  map,
  record,
  searchableText,
  sections,
  shortText,
  sizeEmu,
  sourceId,
  textAddress,
  transitionKind,
} from "../../records/index.ts";
import { pictureAddress } from "../render/styles.ts";
import { renderSlidesNullable } from "../results.ts";
import { canonicalApplyTxnOp, MAX_OPS } from "../transaction.ts";
import { method } from "./entry.ts";

const ofSlide = args(index);
const ofElement = args(index, sourceId);

const layoutPlaceholder = record({
  type: shortText,
  idx: shortText,
  ...emuPoint.shape,
  cx: finiteNumber,
  cy: finiteNumber,
  hint: boundedString(4096),
});
const layout = record({
  path: filePath,
  name: label,
  layoutType: shortText,
  placeholders: list(layoutPlaceholder),
  masterPath: filePath.optional(),
  /** The name of the master's theme. */
  design: label.optional(),
});

const drawing = list(map(jsonValue, 256), MAX_OPS).min(1);

/** An area relative to the slide. */
const region = record({ x: finiteNumber, y: finiteNumber, w: finiteNumber, h: finiteNumber });
const series = record({ name: label, values: list(finiteNumber) });
const block = z.union([
  record({
    chart: record({ chartKind: shortText, caption: label.optional(), categories: list(label), series: list(series) }),
  }),
  record({ table: record({ headers: list(longText), rows: list(list(longText)) }) }),
]);

export const QUERIES = {
  getRenderSlides: method(emptyArgs, renderSlidesNullable),
  getSlideSize: method(emptyArgs, sizeEmu.nullable()),
  isDirty: method(emptyArgs, flag),
  getSections: method(emptyArgs, sections),
  getLayouts: method(emptyArgs, record({ layouts: list(layout), size: sizeEmu }).nullable()),
  /**
   * Plans the ops that add a chart or a table in the deck's style and make room for it. Without a region, it is placed
   * in a free area.
   */
  planBlock: method(
    args(record({ slideIndex: index, region: region.optional(), block })),
    list(canonicalApplyTxnOp, MAX_OPS),
  ),
  /**
   * Converts a model's drawing, whose lengths are in the page's pixels, to ops that draw it in the deck's style. An
   * element without an offset gets a place, which continues the row of a selected element if their ids are given. The
   * model's own ops begin at `ownFrom`.
   */
  planDrawing: method(
    z.union([args(drawing), args(drawing, list(sourceId, 10_000))]),
    record({ ops: list(canonicalApplyTxnOp, MAX_OPS), ownFrom: index, notices: list(failureText) }),
  ),
  /** Notices for a model about fonts that it wants to use, for example that one is new to the deck or not installed. */
  getFontNotices: method(args(list(label)), list(failureText)),
  getThemeColors: method(ofSlide, list(record({ slot: shortText, color }), 16)),
  getNotes: method(ofSlide, bodyText),
  getComments: method(ofSlide, comments),
  /** Whether the slide has comments of the newer kind, with threads and mentions. `getComments` doesn't list those. */
  hasThreadedComments: method(ofSlide, flag),
  getTransition: method(ofSlide, transitionKind),
  getAnimations: method(ofSlide, list(animationItem)),
  getShapeKeys: method(ofSlide, list(record({ sourceId, spid: index.nullable(), name: label }))),
  getHeaderFooter: method(ofSlide, record(headerFooter)),
  getLink: method(ofElement, linkTarget.nullable()),
  getSlideLinks: method(ofSlide, list(record({ sourceId, target: linkTarget }))),
  getRunLinks: method(ofSlide, list(record({ sourceId, paraIndex: index, runIndex: index, target: linkTarget }))),
  /** Returns the texts in the order of the addresses. Null for elements that can't have text. */
  getEditableTexts: method(args(list(textAddress)), list(editableText.nullable())),
  getSearchableTexts: method(emptyArgs, list(searchableText)),
  getMediaData: method(ofElement, record({ kind: z.enum(["video", "audio"]), dataUrl: pictureAddress }).nullable()),
  getChartColorSchemes: method(
    emptyArgs,
    list(record({ key: shortText, label, colors: list(color, 1024) }), 1024).nullable(),
  ),
  getChartData: method(
    ofElement,
    record({
      kind: shortText,
      title: longText,
      ...chartData,
      seriesColors: colorsByPosition,
      pointColors: list(colorsByPosition.optional()),
      /** The number formats of the cells behind each series, such as "0%". */
      numberFormats: list(label.optional()).optional(),
    }).nullable(),
  ),
};
