/** The catalogue's entries for the ops on whole slides and on the deck. */
import type { OpDoc } from "./op-doc.ts";

export const STRUCTURE_DOCS = {
  deleteSlide: { group: "slide", sig: "{}" },
  duplicateSlide: {
    group: "slide",
    sig: "{clearText?:boolean} — true strips text runs (keeps layout/background); the add-a-page-in-this-style flow: duplicateSlide{clearText:true} then setText",
  },
  addBlankSlide: { group: "slide", sig: "{} — inserts after target.slide" },
  addSlideWithLayout: { group: "slide", sig: "{layoutPath} — use a current path returned by read_template_structure" },
  pasteSlide: { group: "slide", sig: "{afterIndex,bundle|png,mode?} — clipboard payload", aiCallable: false },
  insertSlidePptx: {
    group: "slide",
    sig: "{source,at?,replace?} — generated-page landing payload (use generate_deck/regenerate_slide)",
    aiCallable: false,
  },
  moveSlide: { group: "slide", sig: "{to} — 0-based destination index" },
  setSlideLayout: {
    group: "slide",
    sig: "{layoutPath?} — current path from read_template_structure; omit to reset existing placeholders to inherited geometry",
  },
  setBackground: {
    group: "slide",
    sig: '{kind:"solid"|"gradient"|"reset"|"graphics"|"image",color?,from?,to?,angleDeg?,radial?,hidden?,source?:{mediaPath}|{bytes,ext},tile?} — solid requires color; gradient requires from/to. Image requires an existing mediaPath supplied by a trusted source or image bytes; no URL-fetching background helper is exposed. Do not invent a mediaPath or use insert_web_image as a background replacement.',
    example: { kind: "solid", color: "#FFFFFF" },
  },
  setHidden: { group: "slide", sig: "{hidden:boolean}" },
  setTransition: { group: "slide", sig: '{kind:"none"|"fade"|"push"|"wipe"|…}' },
  setAdvanceTime: { group: "slide", sig: "{ms:number|null} — auto-advance; null clears" },
  setAnimations: {
    group: "slide",
    sig: "{items:[{sourceId,effect,trigger,durationMs,delayMs,motionPath?,paragraph?}]} — sourceId is the element id (durable or legacy form), translated to the timing-XML spid server-side; the op REPLACES the slide's full animation list, so unresolved ids fail the op — check the returned count",
  },
  setNotes: { group: "slide", sig: "{text} — speaker notes" },
  addComment: { group: "slide", sig: "{text,author}" },
  deleteComment: { group: "slide", sig: "{authorId,idx}" },
  setSlideSize: { group: "deck", sig: "{cx,cy} — page size in px (1280×720 is standard 16:9), whole deck" },
  findReplace: {
    group: "deck",
    sig: "{find,replace,matchCase?,firstOnly?,slideIndex?,elementId?} — whole deck unless slideIndex/elementId narrows it; replace is written as sent, also for a match with a capital, so send an op with matchCase for each spelling; matches per text run, so a phrase split across runs by mixed formatting needs setText instead",
  },
  setSections: { group: "deck", sig: "{sections:[{id,name,slideIndices},…]} — full replace" },
  applyTheme: {
    group: "deck",
    sig: '{name,colors:{dk1?,lt1?,dk2?,lt2?,accent1?..accent6?,hlink?,folHlink?},majorFont?,minorFont?,typefaces?:{"old font":"new font"}} — "#RRGGBB" slots, whole deck. majorFont is the font of headings and minorFont that of other text. typefaces replaces fonts by name, code and symbols too, and nothing else is changed then. lt1 is the colour of pages and dk1 that of text, on dark pages as well: a light lt1 makes a dark deck light. If it was light before, lt1 alone gives it its earlier colours again. Leave both out to keep the pages as they are',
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
  addSection: { group: "deck", sig: "{atSlideIndex,name}" },
  renameSection: { group: "deck", sig: "{id,name}" },
  removeSection: { group: "deck", sig: "{id} — keeps the slides" },
  moveSection: { group: "deck", sig: '{id,dir:"up"|"down"}' },
} as const satisfies Record<string, OpDoc>;
