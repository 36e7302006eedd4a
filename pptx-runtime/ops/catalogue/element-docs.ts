/** The catalogue's entries for the ops that edit texts and elements. */
import {
  canonicalFill,
  canonicalStroke,
  connectorRef,
  cropRect,
  editParagraphs,
  effects,
  elementTarget,
  emuPoint,
  emuRect,
  finiteNumber,
  flag,
  flipAxis,
  fontPatch,
  fraction,
  groupRef,
  linkTargetNullable,
  map,
  paragraphPatch,
  shortText,
  slideTarget,
  sourceIds,
  stackDirection,
  textAnchor,
  textBodyProps,
} from "../../records/index.ts";
import { MIN_AUTOFIT_FONT_SCALE } from "../../render/portable.ts";
import type { OpDoc } from "./op-doc.ts";
import { BULLET, CANVAS_PX, EXAMPLE_BOX, SPACING_ADVICE } from "./passages.ts";

const FONT_ADVICE =
  "a Western fontFamily leaves Chinese text to the theme's East Asian font, a known CJK family fills every script slot, and eaFont (a CJK family, or null to clear) wins over both";

export const ELEMENT_DOCS = {
  setText: {
    group: "text",
    sig: `{paragraphs:[{runs:[{text,bold?,italic?,fontSize?(px),color?,fontFamily?,eaFont?}],align?,${BULLET},level?,lineSpacingPct?,spaceBeforePt?,spaceAfterPt?}],group?} — replaces the text and keeps the formatting that you don't name; ${SPACING_ADVICE}; ${FONT_ADVICE}; for a group child, group is the group's id`,
    example: { paragraphs: [{ runs: [{ text: "Updated text", fontSize: 20 }] }] },
    strict: true,
    fields: { target: elementTarget, paragraphs: editParagraphs, group: groupRef },
  },
  setFont: {
    group: "text",
    sig: `{font:{fontFamily?,eaFont?,fontSize?(px),fontSizePt?(pt),bold?,italic?,underline?,strike?,color?}} — applies to every run, and letters that are smaller than the largest keep their ratio to them; send font as a real object, never as a serialized string; ${FONT_ADVICE}`,
    example: { font: { fontSizePt: 18 } },
    strict: true,
    ownFields: ["cells"],
    fields: { target: elementTarget, font: fontPatch, group: groupRef },
  },
  setParagraphFormat: {
    group: "text",
    sig: `{format:{align?:"left"|"center"|"right"|"justify",${BULLET},lineSpacingPct?,spaceBeforePt?,spaceAfterPt?}} — applies to every paragraph; ${SPACING_ADVICE}`,
    example: { format: { lineSpacingPct: 120, spaceAfterPt: 6 } },
    strict: true,
    ownFields: ["cells"],
    fields: { target: elementTarget, format: paragraphPatch, group: groupRef },
  },
  deleteElement: { group: "element", sig: "{}", fields: { target: elementTarget } },
  setFill: {
    group: "element",
    sig: '{fill:"#RRGGBB"|"none"|{stops:[{pos,color}],angle?}}',
    example: { fill: "#D33941" },
    strict: true,
    fields: { target: elementTarget, fill: canonicalFill, group: groupRef },
  },
  setStroke: {
    group: "element",
    sig: "{stroke:{color,width}|null} — width in px; null removes the outline",
    example: { stroke: { color: "#DDDDDD", width: 1 } },
    strict: true,
    fields: { target: elementTarget, stroke: canonicalStroke.nullable(), group: groupRef },
  },
  setTransform: {
    group: "element",
    sig: `{box:{x,y,cx,cy},rotDeg?} — ${CANVAS_PX}; send box as a real object, never as a serialized string; it needs all four fields, so take unchanged ones (and a rotation to keep) from the current page read; a group child takes absBox and group instead of box`,
    example: { box: EXAMPLE_BOX },
    strict: true,
    fields: {
      target: elementTarget,
      box: emuRect.optional(),
      /** The position of a group's child on the slide. */
      absBox: emuRect.optional(),
      rotDeg: finiteNumber.optional(),
      resizeTableGrid: flag.optional(),
      group: groupRef,
    },
  },
  setConnectorEndpoints: {
    group: "element",
    sig: "{p1:{x,y},p2:{x,y},start?:{targetId,idx}|null,end?:{targetId,idx}|null} — points in px; start/end glue an end to a shape's connection site, null releases it",
    fields: {
      target: elementTarget,
      p1: emuPoint,
      p2: emuPoint,
      start: connectorRef.optional(),
      end: connectorRef.optional(),
    },
  },
  flipElements: {
    group: "element",
    sig: '{els:[id,…],axis:"h"|"v"}',
    fields: { target: slideTarget, els: sourceIds, axis: flipAxis, group: groupRef },
  },
  setPictureSrcRect: {
    group: "element",
    sig: "{srcRect:{l,t,r,b}|null} — fractions 0..1 cut from each side; null removes the crop",
    fields: { target: elementTarget, srcRect: cropRect.nullable(), box: emuRect.optional() },
  },
  setPictureOpacity: { group: "element", sig: "{opacity:0..1}", fields: { target: elementTarget, opacity: fraction } },
  reorderElement: {
    group: "element",
    sig: '{dir:"front"|"back"|"forward"|"backward"}',
    fields: { target: elementTarget, dir: stackDirection },
  },
  groupElements: {
    group: "element",
    sig: "{els:[id,id,…]} — at least two text, shape or picture elements",
    fields: { target: slideTarget, els: sourceIds.min(2) },
  },
  ungroupElement: { group: "element", sig: "{} — target.el is the group", fields: { target: elementTarget } },
  setShapeGeometry: {
    group: "element",
    sig: '{prst} — a preset geometry name such as "roundRect"',
    fields: { target: elementTarget, prst: shortText, group: groupRef },
  },
  setShapeAdjust: {
    group: "element",
    sig: "{adjust:{<guide name>:number},group?} — replaces all adjust values of the preset; for a group child, group is the group's id",
    fields: {
      target: elementTarget,
      adjust: map(finiteNumber, 256).refine((guides) => Object.keys(guides).length > 0),
      group: groupRef,
    },
  },
  setTextAnchor: {
    group: "element",
    sig: '{anchor:"top"|"middle"|"bottom"}',
    fields: { target: elementTarget, anchor: textAnchor },
  },
  setTextBodyProps: {
    group: "element",
    sig: `{props:{vert?:"horz"|"eaVert"|"vert"|"vert270"|"wordArtVert",autofit?:"none"|"shrink"|"resize",insets?:{l?,t?,r?,b?},wrap?:boolean}} — insets in px; "shrink" floors at about ${Math.round(MIN_AUTOFIT_FONT_SCALE * 100)}% of the font size, and goes lower only to keep a long word whole or a title in its place`,
    example: { props: { wrap: true } },
    strict: true,
    fields: { target: elementTarget, props: textBodyProps },
  },
  setEffects: {
    group: "element",
    sig: '{effects:{shadow?:{color:"#RRGGBB(AA)",blurRad,dist,dirDeg,inner?,sx?,sy?,kxDeg?,kyDeg?,algn?},glow?:{color,radius},reflection?:{blurRad,startA(0..1),endPos(0..1),dist},softEdge?:number}} — null clears an effect; distances in px; unrecognized fields are refused',
    fields: { target: elementTarget, effects },
  },
  setLink: {
    group: "element",
    sig: '{link:{kind:"url",url}|{kind:"slide",slideIndex}|null}',
    fields: { target: elementTarget, link: linkTargetNullable },
  },
  setImageFill: {
    group: "element",
    sig: "{source:{mediaPath}|{bytes,ext},tile?} — for the editing page only; a background takes an image through setBackground",
    aiCallable: false,
  },
  setImageFillBatch: {
    group: "element",
    sig: "{targets:[{sourceId,groupId?}],source:{bytes,ext},tile?} — for the editing page only; target names just the slide",
    strict: true,
    ownFields: ["targets", "source", "tile"],
    aiCallable: false,
  },
} as const satisfies Record<string, OpDoc>;
