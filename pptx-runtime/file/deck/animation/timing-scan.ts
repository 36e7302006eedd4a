/** Finds nodes in the text of a `p:timing`. */
import { type ElementSpan, findElement, findStartTags, getAttr, nextTag } from "../../../../ooxml/index.ts";

/** A `p:cTn` of the main sequence that has a preset. */
export interface EffectNode {
  readonly node: ElementSpan;
  /** The offset of the effect's own `p:par`. */
  readonly parStart: number | undefined;
  /** The offset of the `p:par` around that: a step of a click group, from which the effect's start counts. */
  readonly stepStart: number | undefined;
}

export function findTimeNode(timing: string, nodeType: "tmRoot" | "mainSeq"): ElementSpan | undefined {
  for (const tag of findStartTags(timing, "p:cTn")) {
    if (getAttr(timing, "nodeType", tag.start) === nodeType) return findElement(timing, "p:cTn", tag.start);
  }
  return undefined;
}

/** Finds the effects in playing order. Nodes within an effect are a part of it. */
export function findEffectNodes(timing: string): EffectNode[] {
  const sequence = findTimeNode(timing, "mainSeq");
  if (!sequence) return [];
  const effects: EffectNode[] = [];
  const openPars: number[] = [];
  let tag = nextTag(timing, sequence.innerStart);
  while (tag && tag.start < sequence.innerEnd) {
    if (tag.name === "p:par" && tag.kind === "open") openPars.push(tag.start);
    if (tag.name === "p:par" && tag.kind === "close") openPars.pop();
    const hasPreset = tag.name === "p:cTn" && getAttr(timing, "presetClass", tag.start) !== undefined;
    const node = hasPreset ? findElement(timing, "p:cTn", tag.start) : undefined;
    if (node) effects.push({ node, parStart: openPars.at(-1), stepStart: openPars.at(-2) });
    tag = nextTag(timing, (node ?? tag).end);
  }
  return effects;
}

/** All values of an attribute that are whole numbers, whichever element has it. */
export function wholeAttrValues(xml: string, name: string): number[] {
  const values: number[] = [];
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    const value = wholeNumber(getAttr(xml, name, tag.start));
    if (value !== undefined) values.push(value);
  }
  return values;
}

/** Parses a time. Undefined for "indefinite", which the format allows for all times. */
export function wholeNumber(value: string | undefined): number | undefined {
  return value !== undefined && /^\d+$/.test(value) ? Number(value) : undefined;
}
