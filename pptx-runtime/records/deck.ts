/** Records of a slide or the whole deck: transitions, animations, sections and comments. */
import { z } from "zod";
import {
  between,
  bodyText,
  boundedString,
  flag,
  label,
  list,
  longText,
  nonNegativeInteger,
  record,
  shortText,
  sourceId,
} from "./scalars.ts";

// biome-ignore format: a list of names
export const transitionKind = z.enum([
  "none", "morph", "fade", "push", "wipe", "split", "circle", "cover", "pull", "dissolve", "zoom", "random",
]);

// biome-ignore format: entrances, emphases, exits and the path
export const animationEffect = z.enum([
  "appear", "fade", "flyIn", "wipe", "wipeDown", "splitIn", "bounce", "flipIn", "zoom",
  "pulse", "spin", "grow", "teeter",
  "disappear", "fadeOut", "flyOut", "wipeOut", "shrink", "zoomOut",
  "motionPath",
]);

const milliseconds = between(0, 86_400_000);

export const animationInput = record({
  sourceId,
  effect: animationEffect,
  trigger: z.enum(["onClick", "withPrev", "afterPrev"]),
  durationMs: milliseconds,
  delayMs: milliseconds,
  motionPath: longText.optional(),
  /** The index of the paragraph, if only a single one is animated. */
  paragraph: nonNegativeInteger.optional(),
});
export const animationItem = record({
  ...animationInput.shape,
  targetName: label,
  /** The command for the element's video or sound that this effect stands for. It is kept when the list changes. */
  media: z.enum(["play", "pause", "stop"]).optional(),
});

export const sectionInfo = record({ id: shortText, name: label, slideIndices: list(nonNegativeInteger) });
export const sections = list(sectionInfo);

/** The fields of the section edits, which methods and ops share. */
export const sectionEdits = {
  add: { atSlideIndex: nonNegativeInteger, name: label },
  rename: { id: shortText, name: label },
  remove: { id: shortText },
  move: { id: shortText, dir: z.enum(["up", "down"]) },
};

/** The header and footer fields for which a slide has placeholders. */
export const headerFooter = {
  footer: longText.nullable(),
  slideNum: flag,
  date: longText.nullable(),
  /** The type of the field that always shows the present date. Undefined for a fixed date. */
  dateField: label.optional(),
};

/** The key of a comment: its author, and its number among the author's comments. */
export const commentKey = { authorId: nonNegativeInteger, idx: nonNegativeInteger };
export const slideComment = record({
  ...commentKey,
  author: label,
  initials: boundedString(128),
  /** The date and time as written in the file. */
  dt: boundedString(128),
  text: bodyText,
});
export const comments = list(slideComment);

export const themeFonts = { majorFont: label.optional(), minorFont: label.optional() };
export const historyState = record({ canUndo: flag, canRedo: flag });

export type TransitionKind = z.infer<typeof transitionKind>;
export type AnimationEffect = z.infer<typeof animationEffect>;
export type AnimationInput = z.infer<typeof animationInput>;
export type AnimationItem = z.infer<typeof animationItem>;
export type SectionInfo = z.infer<typeof sectionInfo>;
export type SlideComment = z.infer<typeof slideComment>;
