/** Reads and writes a slide's transition and automatic advance, which are in the XML after its elements. */

import {
  appendAttr,
  findElement,
  findElements,
  getAttr,
  insertAt,
  nextTag,
  PRESENTATION_2010_NS,
  removeAttr,
  replaceElements,
  replaceSpan,
  rewriteElement,
  type Span,
  sliceSpan,
  type Tag,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import { whole } from "../units.ts";

const TRANSITION_INNER = {
  fade: "<p:fade/>",
  push: '<p:push dir="u"/>',
  wipe: '<p:wipe dir="l"/>',
  split: '<p:split orient="horz" dir="out"/>',
  circle: "<p:circle/>",
  cover: '<p:cover dir="l"/>',
  pull: '<p:pull dir="l"/>',
  dissolve: "<p:dissolve/>",
  zoom: "<p:zoom/>",
  random: "<p:random/>",
};

/** The XML of a morph. It is an extension of the format, so older programs show a fade instead. */
const MORPH_TRANSITION_XML =
  '<mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006">' +
  '<mc:Choice xmlns:p159="http://schemas.microsoft.com/office/powerpoint/2015/09/main" Requires="p159">' +
  `<p:transition xmlns:p14="${PRESENTATION_2010_NS}" spd="slow" p14:dur="800">` +
  '<p159:morph option="byObject"/></p:transition></mc:Choice>' +
  '<mc:Fallback><p:transition spd="slow"><p:fade/></p:transition></mc:Fallback></mc:AlternateContent>';

/** The maximum of `advTm`, which is an unsigned 32-bit number. */
const MAX_ADVANCE_MS = 0xffffffff;

type PlainEffect = keyof typeof TRANSITION_INNER;
export type TransitionKind = "none" | "morph" | PlainEffect;

function isPlainEffect(kind: string): kind is PlainEffect {
  return Object.hasOwn(TRANSITION_INNER, kind);
}

export const TRANSITION_KINDS = ["none", ...Object.keys(TRANSITION_INNER), "morph"].filter(isTransitionKind);

function isTransitionKind(kind: string): kind is TransitionKind {
  return kind === "none" || kind === "morph" || isPlainEffect(kind);
}

function findWrappedTransition(suffix: string): Span | undefined {
  return findElements(suffix, "mc:AlternateContent").find(({ innerStart }) => {
    const choice = nextTag(suffix, innerStart);
    return choice?.name === "mc:Choice" && nextTag(suffix, choice.end)?.name === "p:transition";
  });
}

function findTransitionBlock(suffix: string): Span | undefined {
  return findWrappedTransition(suffix) ?? findElement(suffix, "p:transition");
}

/** The tags of the transition, including those of its fallback. */
function transitionTags(suffix: string): Tag[] {
  const block = findTransitionBlock(suffix);
  if (!block) return [];
  const tags: Tag[] = [];
  for (let tag = nextTag(suffix, block.start); tag && tag.start < block.end; tag = nextTag(suffix, tag.end)) {
    tags.push(tag);
  }
  return tags;
}

/** Inserts a transition at its place in the schema: after the colour map override, and before the timing. */
function insertTransition(suffix: string, block: string): string {
  const colorMap = findElement(suffix, "p:clrMapOvr");
  if (colorMap) return insertAt(suffix, colorMap.end, block);
  const endTag = "</p:cSld>";
  const at = suffix.indexOf(endTag);
  return at < 0 ? suffix : insertAt(suffix, at + endTag.length, block);
}

function removeTransition(suffix: string): string {
  const wrapped = findWrappedTransition(suffix);
  return rewriteElement(wrapped ? replaceSpan(suffix, wrapped, "") : suffix, "p:transition", () => "");
}

function transitionXml(kind: TransitionKind): string {
  if (kind === "none") return "";
  return kind === "morph" ? MORPH_TRANSITION_XML : xmlTag("p:transition", {}, TRANSITION_INNER[kind]);
}

/** The kind of transition. An unsupported one is read as its fallback, or else as "none". */
export function readSlideTransitionXml(suffix: string): TransitionKind {
  const names = transitionTags(suffix).map(({ name }) => name);
  if (names.some((name) => name.endsWith(":morph"))) return "morph";
  const effects = names.filter((name) => name.startsWith("p:")).map((name) => name.slice("p:".length));
  return effects.find(isPlainEffect) ?? "none";
}

/** Changes the transition, and keeps the automatic advance. An invalid kind changes nothing. */
export function patchSlideTransitionXml(suffix: string, kind: TransitionKind): string {
  if (!isTransitionKind(kind)) return suffix;
  const replaced = insertTransition(removeTransition(suffix), transitionXml(kind));
  return patchSlideAdvanceTimeXml(replaced, readSlideAdvanceTimeXml(suffix));
}

/** The milliseconds until the show continues. Null if it doesn't do so automatically. */
export function readSlideAdvanceTimeXml(suffix: string): number | null {
  const times = transitionTags(suffix).map(({ start }) => getAttr(suffix, "advTm", start) ?? "");
  const time = times.find((value) => /^\d+$/.test(value));
  return time === undefined ? null : Number(time);
}

/** Changes the automatic advance, and keeps the transition. Null removes it. */
export function patchSlideAdvanceTimeXml(suffix: string, milliseconds: number | null): string {
  const advTm = milliseconds === null ? undefined : clamp(whole(milliseconds) || 0, 0, MAX_ADVANCE_MS);
  const block = findTransitionBlock(suffix);
  if (!block) return advTm === undefined ? suffix : insertTransition(suffix, xmlTag("p:transition", { advTm }));
  const patched = replaceElements(sliceSpan(suffix, block), "p:transition", (transition) =>
    advTm === undefined ? removeAttr(transition, "advTm") : appendAttr(transition, "advTm", advTm),
  );
  return replaceSpan(suffix, block, patched);
}
