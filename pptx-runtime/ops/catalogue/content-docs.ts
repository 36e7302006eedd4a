/** The catalogue's entries for the ops that edit and insert the content of a slide. */
import { MIN_AUTOFIT_FONT_SCALE } from "../../render/portable.ts";
import type { OpDoc } from "./op-doc.ts";

const CANVAS_PX = "px, the same canvas coordinates that read_slide reports";
const FONT_ADVICE =
  "a Western fontFamily leaves Chinese text to the theme's East Asian font, a known CJK family fills every script slot, and eaFont (a CJK family, or null to clear) wins over both";
const BULLET = 'bullet?:"none"|"number"|"char"';
const SPACING_ADVICE = "spacing is lineSpacingPct (100 = single) and spaceBeforePt/spaceAfterPt in pt";
const PATH_ADVICE = "paths use absolute M/L/C/Q/Z commands, normalized to the element's box (0..1)";
const CHART_DATA_ADVICE = "values must come from the user or their attachments, never invent them";
const TABLE_STYLE =
  '{header:{fill,text,bold?},band?:"#RRGGBB"|null,body?:{fill?,text?},firstCol?:{fill,text,bold?},totalRow?:{fill,text,bold?},border?:{color,width?,mode:"horizontal"|"all"|"outer"|"none"}}';
const EXAMPLE_BOX = { x: 30, y: 40, cx: 300, cy: 60 };
const EXAMPLE_HEADER = { fill: "#17365D", text: "#FFFFFF", bold: true };

export const CONTENT_DOCS = {
  setText: {
    group: "text",
    sig: `{paragraphs:[{runs:[{text,bold?,italic?,fontSize?(px),color?,fontFamily?,eaFont?}],align?,${BULLET},level?,lineSpacingPct?,spaceBeforePt?,spaceAfterPt?}],group?} — replaces the text and keeps the formatting that you don't name; ${SPACING_ADVICE}; ${FONT_ADVICE}; for a group child, group is the group's id`,
    example: { paragraphs: [{ runs: [{ text: "Updated text", fontSize: 20 }] }] },
  },
  setFont: {
    group: "text",
    sig: `{font:{fontFamily?,eaFont?,fontSize?(px),fontSizePt?(pt),bold?,italic?,underline?,strike?,color?}} — applies to every run, and letters that are smaller than the largest keep their ratio to them; send font as a real object, never as a serialized string; ${FONT_ADVICE}`,
    example: { font: { fontSizePt: 18 } },
  },
  setParagraphFormat: {
    group: "text",
    sig: `{format:{align?:"left"|"center"|"right"|"justify",${BULLET},lineSpacingPct?,spaceBeforePt?,spaceAfterPt?}} — applies to every paragraph; ${SPACING_ADVICE}`,
    example: { format: { lineSpacingPct: 120, spaceAfterPt: 6 } },
  },
  deleteElement: { group: "element", sig: "{}" },
  setFill: {
    group: "element",
    sig: '{fill:"#RRGGBB"|"none"|{stops:[{pos,color}],angle?}}',
    example: { fill: "#D33941" },
  },
  setStroke: {
    group: "element",
    sig: "{stroke:{color,width}|null} — width in px; null removes the outline",
    example: { stroke: { color: "#DDDDDD", width: 1 } },
  },
  setTransform: {
    group: "element",
    sig: `{box:{x,y,cx,cy},rotDeg?} — ${CANVAS_PX}; send box as a real object, never as a serialized string; it needs all four fields, so take unchanged ones (and a rotation to keep) from the current page read; a group child takes absBox and group instead of box`,
    example: { box: EXAMPLE_BOX },
  },
  setConnectorEndpoints: {
    group: "element",
    sig: "{p1:{x,y},p2:{x,y},start?:{targetId,idx}|null,end?:{targetId,idx}|null} — points in px; start/end glue an end to a shape's connection site, null releases it",
  },
  flipElements: { group: "element", sig: '{els:[id,…],axis:"h"|"v"}' },
  setPictureSrcRect: {
    group: "element",
    sig: "{srcRect:{l,t,r,b}|null} — fractions 0..1 cut from each side; null removes the crop",
  },
  setPictureOpacity: { group: "element", sig: "{opacity:0..1}" },
  reorderElement: { group: "element", sig: '{dir:"front"|"back"|"forward"|"backward"}' },
  groupElements: { group: "element", sig: "{els:[id,id,…]} — at least two text, shape or picture elements" },
  ungroupElement: { group: "element", sig: "{} — target.el is the group" },
  setShapeGeometry: { group: "element", sig: '{prst} — a preset geometry name such as "roundRect"' },
  setShapeAdjust: {
    group: "element",
    sig: "{adjust:{<guide name>:number},group?} — replaces all adjust values of the preset; for a group child, group is the group's id",
  },
  setTextAnchor: { group: "element", sig: '{anchor:"top"|"middle"|"bottom"}' },
  setTextBodyProps: {
    group: "element",
    sig: `{props:{vert?:"horz"|"eaVert"|"vert"|"vert270"|"wordArtVert",autofit?:"none"|"shrink"|"resize",insets?:{l?,t?,r?,b?},wrap?:boolean}} — insets in px; "shrink" floors at about ${Math.round(MIN_AUTOFIT_FONT_SCALE * 100)}% of the font size, and goes lower only to keep a long word whole or a title in its place`,
    example: { props: { wrap: true } },
  },
  setEffects: {
    group: "element",
    sig: '{effects:{shadow?:{color:"#RRGGBB(AA)",blurRad,dist,dirDeg,inner?,sx?,sy?,kxDeg?,kyDeg?,algn?},glow?:{color,radius},reflection?:{blurRad,startA(0..1),endPos(0..1),dist},softEdge?:number}} — null clears an effect; distances in px; unrecognized fields are refused',
  },
  setLink: { group: "element", sig: '{link:{kind:"url",url}|{kind:"slide",slideIndex}|null}' },
  setImageFill: {
    group: "element",
    sig: "{source:{mediaPath}|{bytes,ext},tile?} — for the editing page only; a background takes an image through setBackground",
    aiCallable: false,
  },
  setImageFillBatch: {
    group: "element",
    sig: "{targets:[{sourceId,groupId?}],source:{bytes,ext},tile?} — for the editing page only; target names just the slide",
    aiCallable: false,
  },
  addElement: {
    group: "insert",
    sig: `{kind:"textbox"|<preset geometry>|"line"|"lineArrow"|"lineArrowDouble"|"lineBent"|"lineCurved",offset:{x,y,cx,cy},paragraphs?:[{runs:[{text,fontSize?,bold?,italic?,color?,fontFamily?,eaFont?}],align?,level?,${BULLET},lineHeight?,spaceBefore?,spaceAfter?}],fill?:"#RRGGBB",stroke?:"#RRGGBB"|{color,width},bodyPr?:{wrap?:"square"|"none",anchor?:"t"|"ctr"|"b",insets?:{l,t,r,b}},customGeometry?:{path?,fillPath?,strokePath?}} — ${CANVAS_PX}; the anchor here is t/ctr/b, unlike setTextAnchor's top/middle/bottom; ${SPACING_ADVICE}, the older aliases lineHeight/spaceBefore/spaceAfter are still accepted and conflicting aliases are rejected; customGeometry needs kind:"freeform", and its ${PATH_ADVICE}`,
    example: {
      kind: "textbox",
      offset: EXAMPLE_BOX,
      paragraphs: [{ runs: [{ text: "Section title", fontSize: 20 }], lineHeight: 120 }],
      bodyPr: { anchor: "t" },
    },
  },
  addPicture: {
    group: "insert",
    sig: "{assetId,offset:{x,y,cx,cy},srcRect?:{l,t,r,b},clientRef?} — assetId comes from register_asset; offset in px, into which the picture is fitted, unless srcRect crops it",
  },
  addMedia: {
    group: "insert",
    sig: '{kind:"video"|"audio",mediaId,offset:{x,y,cx,cy},name?} — mediaId comes from register_media; offset in px',
  },
  setCustomGeometry: { group: "element", sig: `{customGeometry:{path?,fillPath?,strokePath?}} — ${PATH_ADVICE}` },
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
  },
  pasteElements: { group: "insert", sig: "{items,dx,dy} — clipboard payload; dx/dy in px", aiCallable: false },
  setTableCell: { group: "table", sig: "{row,col,paragraphs:[{runs:[{text,…}]}]} — row and col are 0-based" },
  tableMerge: { group: "table", sig: '{kind:"merge-right"|"merge-down"|"split",row,col}' },
  tableStructure: {
    group: "table",
    sig: '{kind:"insert-row"|"delete-row"|"insert-col"|"delete-col",index,before?} — a table with merged cells has to be split first (tableMerge "split" at each merge), and its cells merged again afterwards, best in the same call; marks that are drawn on cells move with them, and are removed with their row or column',
  },
  setTableRowHeight: { group: "table", sig: "{row,h} — h in px" },
  setTableCellAnchor: { group: "table", sig: '{row,col,anchor:"top"|"middle"|"bottom"}' },
  setTableColWidth: { group: "table", sig: "{col,w} — w in px" },
  setTableStyle: {
    group: "table",
    sig: `{style:${TABLE_STYLE}} | {styleName:"none"|"lightGrid"|"zebraBlue"|"zebraGray"|"headerDarkBlue"|"headerOrange"|"noBorder"|"fullBorder"} | {edit:{shadingColor?,textColor?,bold?,borderColor?,borderWidth?,borderPreset?,cells?:[{row,col}]}} — send one of the three; style is a custom style of fixed colors; widths in px`,
    example: {
      style: { header: EXAMPLE_HEADER, band: "#EAF0F6", border: { color: "#B4C6E7", width: 1, mode: "horizontal" } },
    },
  },
  setChart: {
    group: "table",
    sig: `{patch:{kind?:"bar"|"barStacked"|"line"|"area"|"pie"|"doughnut"|"comboBarLine",barDir?,categories?,series?:[{name,values}],title?,colorScheme?:[color per series],legendPos?,dataLabels?,gridlines?,catAxisTitle?,valAxisTitle?,gapWidthPct?,switchRowCol?,pointColors?:[[color|null per point] per series],textColor?:color|null,textFont?:name|null,textEaFont?:name|null}} — ${CHART_DATA_ADVICE}; an empty axis title clears it; chart text defaults to a light color on a dark slide; the first edit of an imported chart converts it without loss`,
    example: { patch: { title: "Updated chart" } },
  },
  setChartText: {
    group: "table",
    sig: '{edits:[{field:"title"|"category"|"seriesName"|"axisTitle"|"dataLabel"|"pointLabel",seriesIndex?,pointIndex?,axisId?,replace}],group?} — replaces existing chart texts in place; use the targets from read_slide',
  },
} as const satisfies Record<string, OpDoc>;
