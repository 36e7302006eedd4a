/** The catalogue's entries for the ops on whole slides and on the deck. */
import { z } from "zod";
import {
  animationInput,
  bodyText,
  byteArray,
  color,
  commentKey,
  fileExtension,
  filePath,
  finiteNumber,
  flag,
  headerFooter,
  label,
  list,
  nonNegative,
  nonNegativeInteger,
  record,
  sectionEdits,
  sections,
  sizeEmu,
  slideTarget,
  textSearch,
  themeFonts,
  transitionKind,
} from "../../records/index.ts";
import type { OpDoc } from "./op-doc.ts";

// biome-ignore format: a list of names
const themeSlot = z.enum([
  "dk1", "lt1", "dk2", "lt2", "accent1", "accent2", "accent3", "accent4", "accent5", "accent6", "hlink", "folHlink",
]);

const backgroundSettings = record({
  color,
  from: color,
  to: color,
  angleDeg: finiteNumber,
  radial: flag,
  hidden: flag,
  source: z.union([record({ mediaPath: filePath }), record({ bytes: byteArray, ext: fileExtension })]),
  tile: flag,
}).partial();

const newSlide = { headerFooter: record(headerFooter).optional() };

export const STRUCTURE_DOCS = {
  deleteSlide: { group: "slide", sig: "{}", fields: { target: slideTarget } },
  duplicateSlide: {
    group: "slide",
    sig: "{clearText?:boolean} — true strips text runs (keeps layout/background); the add-a-page-in-this-style flow: duplicateSlide{clearText:true} then setText",
    fields: { target: slideTarget, clearText: flag.or(list(label)).optional() },
  },
  addBlankSlide: {
    group: "slide",
    sig: "{} — inserts after target.slide",
    fields: { target: slideTarget, ...newSlide },
  },
  addSlideWithLayout: {
    group: "slide",
    sig: "{layoutPath} — use a current path returned by read_template_structure",
    fields: { target: slideTarget, layoutPath: label, ...newSlide },
  },
  pasteSlide: { group: "slide", sig: "{afterIndex,bundle|png,mode?} — clipboard payload", aiCallable: false },
  insertSlidePptx: {
    group: "slide",
    sig: "{source,at?,replace?} — generated-page landing payload (use generate_deck/regenerate_slide)",
    aiCallable: false,
  },
  moveSlide: {
    group: "slide",
    sig: "{to} — 0-based destination index",
    fields: { target: slideTarget, to: nonNegativeInteger },
  },
  setSlideLayout: {
    group: "slide",
    sig: "{layoutPath?} — current path from read_template_structure; omit to reset existing placeholders to inherited geometry",
    fields: { target: slideTarget, layoutPath: label.optional() },
  },
  setBackground: {
    group: "slide",
    sig: '{kind:"solid"|"gradient"|"reset"|"graphics"|"image",color?,from?,to?,angleDeg?,radial?,hidden?,source?:{mediaPath}|{bytes,ext},tile?} — solid requires color; gradient requires from/to. Image requires an existing mediaPath supplied by a trusted source or image bytes; no URL-fetching background helper is exposed. Do not invent a mediaPath or use insert_web_image as a background replacement.',
    example: { kind: "solid", color: "#FFFFFF" },
    fields: {
      target: slideTarget,
      kind: z.enum(["solid", "gradient", "image", "reset", "graphics"]),
      ...backgroundSettings.shape,
    },
  },
  setHidden: { group: "slide", sig: "{hidden:boolean}", fields: { target: slideTarget, hidden: flag } },
  setTransition: {
    group: "slide",
    sig: '{kind:"none"|"fade"|"push"|"wipe"|…}',
    fields: { target: slideTarget, kind: transitionKind },
  },
  setAdvanceTime: {
    group: "slide",
    sig: "{ms:number|null} — auto-advance; null clears",
    fields: { target: slideTarget, ms: nonNegative.nullable() },
  },
  setAnimations: {
    group: "slide",
    sig: "{items:[{sourceId,effect,trigger,durationMs,delayMs,motionPath?,paragraph?}]} — sourceId is the element id (durable or legacy form), translated to the timing-XML spid server-side; the op REPLACES the slide's full animation list, so unresolved ids fail the op — check the returned count",
    fields: { target: slideTarget, items: list(animationInput) },
  },
  setNotes: { group: "slide", sig: "{text} — speaker notes", fields: { target: slideTarget, text: bodyText } },
  addComment: { group: "slide", sig: "{text,author}", fields: { target: slideTarget, text: bodyText, author: label } },
  deleteComment: { group: "slide", sig: "{authorId,idx}", fields: { target: slideTarget, ...commentKey } },
  setSlideSize: {
    group: "deck",
    sig: "{cx,cy} — page size in px (1280×720 is standard 16:9), whole deck",
    fields: sizeEmu.shape,
  },
  findReplace: {
    group: "deck",
    sig: "{find,replace,matchCase?,firstOnly?,slideIndex?,elementId?} — whole deck unless slideIndex/elementId narrows it; replace is written as sent, also for a match with a capital, so send an op with matchCase for each spelling; matches per text run, so a phrase split across runs by mixed formatting needs setText instead",
    fields: textSearch,
  },
  setSections: { group: "deck", sig: "{sections:[{id,name,slideIndices},…]} — full replace", fields: { sections } },
  applyTheme: {
    group: "deck",
    sig: '{name,colors:{dk1?,lt1?,dk2?,lt2?,accent1?..accent6?,hlink?,folHlink?},majorFont?,minorFont?,typefaces?:{"old font":"new font"}} — "#RRGGBB" slots, whole deck. majorFont is the font of headings and minorFont that of other text. typefaces replaces fonts by name, code and symbols too, and nothing else is changed then. lt1 is the colour of pages and dk1 that of text, on dark pages as well: a light lt1 makes a dark deck light. If it was light before, lt1 alone gives it its earlier colours again: accents sent with lt1 are only for these pages, and those sent without it stay. Leave both out to keep the pages as they are',
    fields: { name: label, colors: z.partialRecord(themeSlot, color), ...themeFonts },
  },
  createTemplateFamily: {
    group: "deck",
    sig: "{family} — use the validated create_template_family MCP tool",
    aiCallable: false,
  },
  installTemplateLayout: {
    group: "deck",
    sig: "{bundle} — use the authorized install_template MCP tool",
    aiCallable: false,
  },
  addSection: { group: "deck", sig: "{atSlideIndex,name}", fields: sectionEdits.add },
  renameSection: { group: "deck", sig: "{id,name}", fields: sectionEdits.rename },
  removeSection: { group: "deck", sig: "{id} — keeps the slides", fields: sectionEdits.remove },
  moveSection: { group: "deck", sig: '{id,dir:"up"|"down"}', fields: sectionEdits.move },
} as const satisfies Record<string, OpDoc>;
