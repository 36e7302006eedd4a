/** The ops for whole slides and the deck. */
import { z } from "zod";
import {
  animationInput,
  commentKey,
  headerFooter,
  sectionEdits,
  sections,
  themeFonts,
  transitionKind,
} from "../records/deck.ts";
import { sizeEmu } from "../records/geometry.ts";
import {
  bodyText,
  byteArray,
  color,
  fileExtension,
  filePath,
  finiteNumber,
  flag,
  label,
  list,
  nonNegative,
  nonNegativeInteger,
  record,
} from "../records/scalars.ts";
import { textSearch } from "../records/text.ts";
import { deckOp, slideOp } from "./op-record.ts";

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

export const DECK_OPS = [
  slideOp("deleteSlide", {}),
  slideOp("duplicateSlide", { clearText: flag.or(list(label)).optional() }),
  slideOp("addBlankSlide", newSlide),
  slideOp("addSlideWithLayout", { layoutPath: label, ...newSlide }),
  slideOp("moveSlide", { to: nonNegativeInteger }),
  slideOp("setSlideLayout", { layoutPath: label.optional() }),
  slideOp("setBackground", {
    kind: z.enum(["solid", "gradient", "image", "reset", "graphics"]),
    ...backgroundSettings.shape,
  }),
  slideOp("setHidden", { hidden: flag }),
  slideOp("setTransition", { kind: transitionKind }),
  slideOp("setAdvanceTime", { ms: nonNegative.nullable() }),
  slideOp("setAnimations", { items: list(animationInput) }),
  slideOp("setNotes", { text: bodyText }),
  slideOp("addComment", { text: bodyText, author: label }),
  slideOp("deleteComment", commentKey),
  deckOp("setSlideSize", sizeEmu.shape),
  deckOp("findReplace", textSearch),
  deckOp("setSections", { sections }),
  deckOp("applyTheme", { name: label, colors: z.partialRecord(themeSlot, color), ...themeFonts }),
  deckOp("addSection", sectionEdits.add),
  deckOp("renameSection", sectionEdits.rename),
  deckOp("removeSection", sectionEdits.remove),
  deckOp("moveSection", sectionEdits.move),
] as const;
