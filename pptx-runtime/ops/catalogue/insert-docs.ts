/** The catalogue's entries for the ops that insert elements, and for those that edit tables and charts. */
import { z } from "zod";
import { MIB } from "../../../shared/index.ts";
import {
  between,
  byteArray,
  canonicalFill,
  canonicalStroke,
  cellAddress,
  chartChanges,
  chartTextEdit,
  color,
  colorsByPosition,
  cropRect,
  customGeometry,
  editParagraphs,
  elementTarget,
  emuRect,
  fileExtension,
  flag,
  groupRef,
  label,
  legendPosition,
  list,
  longText,
  mergeEdit,
  newBodyProps,
  newChart,
  newParagraphs,
  nonNegative,
  nonNegativeInteger,
  positive,
  record,
  shortText,
  slideTarget,
  sourceId,
  structureEdit,
  tablePreset,
  tableSize,
  tableStyle,
  tableStyleEdit,
  textAnchor,
} from "../../records/index.ts";
import type { OpDoc } from "./op-doc.ts";
import { BULLET, CANVAS_PX, EXAMPLE_BOX, SPACING_ADVICE } from "./passages.ts";

const PATH_ADVICE = "paths use absolute M/L/C/Q/Z commands, normalized to the element's box (0..1)";
const CHART_DATA_ADVICE = "values must come from the user or their attachments, never invent them";
const TABLE_STYLE =
  '{header:{fill,text,bold?},band?:"#RRGGBB"|null,body?:{fill?,text?},firstCol?:{fill,text,bold?},totalRow?:{fill,text,bold?},border?:{color,width?,mode:"horizontal"|"all"|"outer"|"none"}}';
const EXAMPLE_HEADER = { fill: "#17365D", text: "#FFFFFF", bold: true };

const newMedia = {
  bytes: byteArray.refine(({ length }) => length >= 1 && length <= 20 * MIB),
  ext: fileExtension,
  offset: emuRect,
  name: label.optional(),
};

const barDir = z.enum(["bar", "col"]).optional();
const gridSizes = list(positive, 10_000).optional();

export const INSERT_DOCS = {
  addElement: {
    group: "insert",
    sig: `{kind:"textbox"|<preset geometry>|"line"|"lineArrow"|"lineArrowDouble"|"lineBent"|"lineCurved",offset:{x,y,cx,cy},paragraphs?:[{runs:[{text,fontSize?,bold?,italic?,color?,fontFamily?,eaFont?}],align?,level?,${BULLET},lineHeight?,spaceBefore?,spaceAfter?}],fill?:"#RRGGBB",stroke?:"#RRGGBB"|{color,width},bodyPr?:{wrap?:"square"|"none",anchor?:"t"|"ctr"|"b",insets?:{l,t,r,b}},customGeometry?:{path?,fillPath?,strokePath?}} — ${CANVAS_PX}; the anchor here is t/ctr/b, unlike setTextAnchor's top/middle/bottom; ${SPACING_ADVICE}, the older aliases lineHeight/spaceBefore/spaceAfter are still accepted and conflicting aliases are rejected; customGeometry needs kind:"freeform", and its ${PATH_ADVICE}`,
    example: {
      kind: "textbox",
      offset: EXAMPLE_BOX,
      paragraphs: [{ runs: [{ text: "Section title", fontSize: 20 }], lineHeight: 120 }],
      bodyPr: { anchor: "t" },
    },
    strict: true,
    fields: {
      target: slideTarget,
      kind: shortText,
      offset: emuRect,
      paragraphs: newParagraphs.optional(),
      fill: canonicalFill.optional(),
      stroke: z.union([canonicalStroke, color]).optional(),
      bodyPr: newBodyProps.optional(),
      customGeometry: customGeometry.optional(),
      /** An element of the slide. The new one is a copy of it, and only takes its position from the other fields. */
      copyOf: sourceId.optional(),
    },
  },
  addPicture: {
    group: "insert",
    sig: "{assetId,offset:{x,y,cx,cy},srcRect?:{l,t,r,b},clientRef?} — assetId comes from register_asset; offset in px, into which the picture is fitted, unless srcRect crops it",
    fields: { target: slideTarget, ...newMedia, srcRect: cropRect.optional(), descr: longText.optional() },
  },
  addMedia: {
    group: "insert",
    sig: '{kind:"video"|"audio",mediaId,offset:{x,y,cx,cy},name?} — mediaId comes from register_media; offset in px',
    fields: { target: slideTarget, kind: z.enum(["video", "audio"]), ...newMedia },
  },
  // Agents read the elements' ops in the catalogue's order, which has this one last.
  setCustomGeometry: {
    group: "element",
    sig: `{customGeometry:{path?,fillPath?,strokePath?}} — ${PATH_ADVICE}`,
    strict: true,
    fields: { target: elementTarget, customGeometry },
  },
  replacePicture: { group: "insert", sig: "{bytes,ext} — use the replace_image tool", aiCallable: false },
  addTable: {
    group: "insert",
    sig: `{rows,cols,offset:{x,y,cx,cy},colWidths?:[one per column],rowHeights?:[one per row],cells?,style?:${TABLE_STYLE},styleName?} — sizes in px; cells is rows × cols × paragraphs, each cell [{runs:[{text}]}]; without style or styleName a neutral style is used and a notice returned`,
    example: {
      rows: 1,
      cols: 1,
      offset: { x: 0, y: 0, cx: 200, cy: 40 },
      colWidths: [200],
      rowHeights: [40],
      cells: [[[{ runs: [{ text: "A" }] }]]],
      style: { header: EXAMPLE_HEADER, border: { color: "#D9D9D9", width: 1, mode: "horizontal" } },
    },
    strict: true,
    fields: {
      target: slideTarget,
      ...tableSize,
      offset: emuRect,
      cells: list(list(newParagraphs, 10_000), 10_000).optional(),
      style: tableStyle.optional(),
      styleName: tablePreset.optional(),
      colWidths: gridSizes,
      rowHeights: gridSizes,
    },
  },
  addChart: {
    group: "insert",
    sig: `{kind:"bar"|"barStacked"|"line"|"area"|"pie"|"doughnut"|"scatter"|"radar"|"comboBarLine",categories,series:[{name,values}],offset:{x,y,cx,cy},title?,dataLabels?(default true),gridlines?,legendPos?:"b"|"t"|"r"|"l"|"none",gapWidthPct?,seriesColors?:[color|null per series],pointColors?:[[color|null per point]|null per series],textColor?,textFont?,textEaFont?} — offset in px; ${CHART_DATA_ADVICE}; textColor colors all chart text and defaults to light "#E6E6E6" on a dark slide; textEaFont is the East Asian family`,
    example: {
      kind: "bar",
      categories: ["A"],
      series: [{ name: "Series", values: [1] }],
      offset: { x: 0, y: 0, cx: 300, cy: 200 },
    },
    strict: true,
    fields: {
      target: slideTarget,
      kind: newChart.kind,
      barDir,
      categories: newChart.categories,
      series: newChart.series,
      offset: emuRect,
      title: newChart.title,
      dataLabels: flag.optional(),
      gridlines: flag.optional(),
      legendPos: legendPosition.optional(),
      gapWidthPct: between(0, 500).optional(),
      fontSize: between(1, 4000).optional(),
      seriesColors: colorsByPosition.optional(),
      pointColors: list(z.array(color.optional()).optional()).optional(),
      textColor: color.optional(),
      textFont: newChart.textFont,
      textEaFont: newChart.textEaFont,
    },
  },
  pasteElements: { group: "insert", sig: "{items,dx,dy} — clipboard payload; dx/dy in px", aiCallable: false },
  setTableCell: {
    group: "table",
    sig: "{row,col,paragraphs:[{runs:[{text,…}]}]} — row and col are 0-based",
    strict: true,
    fields: { target: elementTarget, ...cellAddress, paragraphs: editParagraphs },
  },
  tableMerge: {
    group: "table",
    sig: '{kind:"merge-right"|"merge-down"|"split",row,col}',
    fields: { target: elementTarget, ...mergeEdit },
  },
  tableStructure: {
    group: "table",
    sig: '{kind:"insert-row"|"delete-row"|"insert-col"|"delete-col",index,before?} — a table with merged cells has to be split first (tableMerge "split" at each merge), and its cells merged again afterwards, best in the same call; marks that are drawn on cells move with them, and are removed with their row or column',
    fields: { target: elementTarget, ...structureEdit },
  },
  setTableRowHeight: {
    group: "table",
    sig: "{row,h} — h in px",
    fields: { target: elementTarget, row: nonNegativeInteger, hEmu: nonNegative },
  },
  setTableCellAnchor: {
    group: "table",
    sig: '{row,col,anchor:"top"|"middle"|"bottom"}',
    fields: { target: elementTarget, ...cellAddress, anchor: textAnchor },
  },
  setTableColWidth: {
    group: "table",
    sig: "{col,w} — w in px",
    fields: { target: elementTarget, col: nonNegativeInteger, wEmu: nonNegative },
  },
  setTableStyle: {
    group: "table",
    sig: `{style:${TABLE_STYLE}} | {styleName:"none"|"lightGrid"|"zebraBlue"|"zebraGray"|"headerDarkBlue"|"headerOrange"|"noBorder"|"fullBorder"} | {edit:{shadingColor?,textColor?,bold?,borderColor?,borderWidth?,borderPreset?,cells?:[{row,col}]}} — send one of the three; style is a custom style of fixed colors; widths in px`,
    example: {
      style: { header: EXAMPLE_HEADER, band: "#EAF0F6", border: { color: "#B4C6E7", width: 1, mode: "horizontal" } },
    },
    fields: {
      target: elementTarget,
      style: tableStyle.optional(),
      styleName: tablePreset.optional(),
      edit: tableStyleEdit.optional(),
    },
  },
  setChart: {
    group: "table",
    sig: `{patch:{kind?:"bar"|"barStacked"|"line"|"area"|"pie"|"doughnut"|"comboBarLine",barDir?,categories?,series?:[{name,values}],title?,colorScheme?:[color per series],legendPos?,dataLabels?,gridlines?,catAxisTitle?,valAxisTitle?,gapWidthPct?,switchRowCol?,pointColors?:[[color|null per point] per series],textColor?:color|null,textFont?:name|null,textEaFont?:name|null}} — ${CHART_DATA_ADVICE}; an empty axis title clears it; chart text defaults to a light color on a dark slide; the first edit of an imported chart converts it without loss`,
    example: { patch: { title: "Updated chart" } },
    strict: true,
    ownFields: ["inPlace"],
    fields: {
      target: elementTarget,
      patch: record({
        ...chartChanges.shape,
        barDir,
        colorScheme: list(color, 1000).optional(),
        textColor: color.nullish(),
      }),
    },
  },
  setChartText: {
    group: "table",
    sig: '{edits:[{field:"title"|"category"|"seriesName"|"axisTitle"|"dataLabel"|"pointLabel",seriesIndex?,pointIndex?,axisId?,replace}],group?} — replaces existing chart texts in place; use the targets from read_slide',
    fields: { target: elementTarget, edits: list(chartTextEdit, 100).min(1), group: groupRef },
  },
} as const satisfies Record<string, OpDoc>;
