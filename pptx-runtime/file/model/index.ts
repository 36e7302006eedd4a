/**
 * The records of the document model, and the functions that read themes, fills, lines, text, shapes, pictures and
 * tables.
 */
export { parseAvLst } from "./drawing/adjust-values.ts";
export { parseDuotone } from "./drawing/blip.ts";
export { parseReflection, parseScene3D, parseShadow } from "./drawing/effects.ts";
export { parseFill, solid } from "./drawing/fill.ts";
export { throughGroup } from "./drawing/group-fill.ts";
export { LINE_CAPS, line, parseStroke } from "./drawing/stroke.ts";
export { referencedFill } from "./drawing/style-refs.ts";
export { parseRect, parseXfrm } from "./drawing/transform.ts";
export {
  elementCNvPrId,
  elementDurableId,
  elementSpid,
  ensureCreationId,
  groupChildDurableIds,
  matchesElementRef,
  slideDurableId,
} from "./durable-id.ts";
export { detachedAnchor, uid } from "./element-identity.ts";
export {
  chartById,
  elementById,
  groupById,
  isShapeElement,
  isShapeOrPicture,
  pictureById,
  shapeById,
  tableById,
} from "./find-element.ts";
export { resolvePlaceholderGeometry, resolvePlaceholderTransform } from "./placeholders/inheritance.ts";
export { FOOTER_TYPES, HEADING_TYPES, isFooterType, placeholderFamily, TITLE_TYPES } from "./placeholders/matching.ts";
export { parsePlaceholderMap } from "./placeholders/placeholder-map.ts";
export type {
  CartesianPlotKind,
  ChartArea3D,
  ChartAxisModel,
  ChartBar3D,
  ChartBodyShape,
  ChartBorder,
  ChartBoxLook,
  ChartCaption,
  ChartCategoryGroup,
  ChartDataTable,
  ChartErrorBars,
  ChartKind,
  ChartLabelField,
  ChartLabelLook,
  ChartLabelPlace,
  ChartLabelPoint,
  ChartLegendLayout,
  ChartLegendPos,
  ChartMarkerLook,
  ChartMarkerSymbol,
  ChartMarkFill,
  ChartModel,
  ChartPlace,
  ChartSecondPlot,
  ChartSeriesModel,
  ChartStock,
  ChartStroke,
  ChartSunburst,
  ChartSurface,
  ChartTextBox,
  ChartTextTurn,
  ChartTimeUnit,
  ChartTrendLabel,
  ChartTrendline,
} from "./records/chart.ts";
export type { ChartTextLook } from "./records/chart-text.ts";
export type { AvTarget, MediaRels, SlideParseContext } from "./records/context.ts";
export type { DeckModel, EmbeddedFontFace, OpenedPptx, SlideModel } from "./records/deck.ts";
export type { GlowModel, ReflectionModel, Rotation3D, Scene3DModel, ShadowModel } from "./records/effects.ts";
export type {
  CellBorders,
  CellDiagonals,
  ChartElement,
  Connection,
  ConnectionEnd,
  DirtyFlags,
  ElementAnchor,
  ElementBase,
  ElementType,
  GroupElement,
  PassthroughElement,
  PassthroughKind,
  PictureElement,
  PictureMedia,
  PPrDirtyFlags,
  ShapeElement,
  SlideElement,
  TableCellModel,
  TableElement,
} from "./records/elements.ts";
export type { ElementTransform, EmuRect } from "./records/geometry.ts";
export type {
  LevelStyle,
  MasterTextStyles,
  PlaceholderEntry,
  PlaceholderMap,
  TextStyle,
  TextStyleChain,
} from "./records/inheritance.ts";
export type {
  ArrowEndModel,
  ArrowEndSize,
  ColorChange,
  Duotone,
  FillModel,
  GradientFill,
  GradientPath,
  GradientStop,
  ImageFill,
  ImageTile,
  LineCap,
  LineCompound,
  LineJoin,
  Luminance,
  NoFill,
  PatternFill,
  SolidFill,
  StrokeModel,
} from "./records/paint.ts";
export type {
  BulletModel,
  ParagraphModel,
  ParagraphProperties,
  PPrExplicit,
  RunModel,
  TabStop,
  TextAlign,
  TextAnchor,
  TextAutofit,
  TextBodyModel,
  TextExtrusion,
  TextGradient,
  TextOutline,
  TextWarp,
  VerticalText,
} from "./records/text.ts";
export { connectionSitesOf } from "./shapes/connection-sites.ts";
export { parseConnector } from "./shapes/connector.ts";
export { parsePicture } from "./shapes/picture.ts";
export { parseSpShape } from "./shapes/shape.ts";
export { parseCellSpans } from "./tables/cell.ts";
export { tableRowGridCols } from "./tables/grid-columns.ts";
export { resolveTableStyle } from "./tables/resolve-style.ts";
export { parseTable } from "./tables/table.ts";
export type { TableStyleModel } from "./tables/table-style.ts";
export { ANCHOR_MAP, DEFAULT_BODY_INSETS } from "./text/body-properties.ts";
export { parseDefaultTextStyle, parseMasterTextStyles } from "./text/list-styles.ts";
export { DEFAULT_TAB_SPACING } from "./text/paragraph-properties.ts";
export { paragraphPlainText, plainText, textBodies } from "./text/plain-text.ts";
export { parseTextBody } from "./text/text-body.ts";
export { coversPage, hasVisibleText, strokeInvisible } from "./visibility.ts";
