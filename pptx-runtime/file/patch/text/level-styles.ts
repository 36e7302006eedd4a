/**
 * Applies edits of the sample text in masters and layouts to the placeholder's list style. Slides inherit the list
 * style, but not the sample text.
 */
import {
  getAttr,
  intOr,
  ownChildrenXml,
  ownChildXml,
  patchAttrs,
  replaceChildren,
  rewriteElement,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { FILL_TAGS } from "../paint/fill.ts";
import { END_MARK, RUN_TAGS } from "./paragraph-runs.ts";
import { paragraphsOf, replaceParagraphs } from "./paragraphs.ts";
import { runText } from "./run-patch.ts";

interface Properties {
  readonly attributes: readonly string[];
  /** The child elements in the schema's order. The names in one entry are alternatives. */
  readonly children: readonly (readonly string[])[];
  /** The elements after them, which aren't inherited. */
  readonly last: readonly string[];
}

const PARAGRAPH: Properties = {
  attributes: ["algn", "marL", "indent"],
  children: [
    ["a:lnSpc"],
    ["a:spcBef"],
    ["a:spcAft"],
    ["a:buClrTx", "a:buClr"],
    ["a:buSzTx", "a:buSzPct", "a:buSzPts"],
    ["a:buFontTx", "a:buFont"],
    ["a:buNone", "a:buAutoNum", "a:buChar", "a:buBlip"],
  ],
  last: ["a:tabLst", "a:defRPr", "a:extLst"],
};

const RUN: Properties = {
  attributes: ["sz", "b", "i", "u", "strike", "baseline"],
  children: [
    [...FILL_TAGS],
    ["a:effectLst", "a:effectDag"],
    ["a:highlight"],
    ["a:uLnTx", "a:uLn"],
    ["a:uFillTx", "a:uFill"],
    ["a:latin"],
    ["a:ea"],
    ["a:cs"],
  ],
  last: ["a:sym", "a:hlinkClick", "a:hlinkMouseOver", "a:rtl", "a:extLst"],
};

const LEVEL_TAGS = Array.from({ length: 9 }, (_, level) => `a:lvl${level + 1}pPr`);

/**
 * Copies the changes of the first text of each level into the shape's list style. If there is no text, the format of
 * the empty line is copied, and removed from the line.
 */
export function adoptSampleFormat(xmlBefore: string, xml: string): string {
  const wasEmpty = !hasText(xmlBefore);
  const adopted = LEVEL_TAGS.reduce((shape, tag, level) => {
    const [before, after] = [sampleOf(xmlBefore, level, wasEmpty), sampleOf(xml, level, wasEmpty)];
    if (!before || !after) return shape;
    const adopt = (style: string) =>
      changeChild(carry(PARAGRAPH, before.pPr, after.pPr, style), "a:defRPr", ["a:extLst"], (defRPr) =>
        carry(RUN, before.rPr, after.rPr, defRPr),
      );
    return changeListStyle(shape, (list) =>
      changeChild(list, tag, [...LEVEL_TAGS.slice(level + 1), "a:extLst"], adopt),
    );
  }, xml);
  return wasEmpty && !hasText(xml) ? replaceParagraphs(adopted, ["<a:p/>"]) : adopted;
}

/** The properties of an old run, with those that a new one states itself. */
export function withRunFormat(old: string, stated: string): string {
  return carry(RUN, xmlTag("a:rPr"), stated, old);
}

function hasText(shape: string): boolean {
  return paragraphsOf(shape).some((paragraph) =>
    ownChildrenXml(paragraph, RUN_TAGS).some((run) => runText(run) !== ""),
  );
}

function sampleOf(shape: string, level: number, takesEmpty: boolean): { pPr: string; rPr: string } | undefined {
  for (const paragraph of paragraphsOf(shape)) {
    const pPr = ownChildXml(paragraph, ["a:pPr"]) ?? xmlTag("a:pPr");
    const run = ownChildXml(paragraph, ["a:r", "a:fld"]);
    if ((run || takesEmpty) && intOr(getAttr(pPr, "lvl"), 0) === level) {
      const rPr = run ? ownChildXml(run, ["a:rPr"]) : ownChildXml(paragraph, [END_MARK]);
      return { pPr, rPr: rPr ?? xmlTag("a:rPr") };
    }
  }
  return undefined;
}

/** Copies the properties that differ between `before` and `after` into `style`. */
function carry({ attributes, children, last }: Properties, before: string, after: string, style: string): string {
  const changed = attributes.filter((name) => getAttr(before, name) !== getAttr(after, name));
  const patched = patchAttrs(style, Object.fromEntries(changed.map((name) => [name, getAttr(after, name) ?? null])));
  return children.reduce((written, names, index) => {
    if (ownChildXml(before, names) === ownChildXml(after, names)) return written;
    return replaceChildren(written, names, ownChildrenXml(after, names), [
      ...children.slice(index + 1).flat(),
      ...last,
    ]);
  }, patched);
}

/** Changes a child. A missing one is only added if it has any content afterwards. */
function changeChild(parent: string, name: string, later: readonly string[], change: (child: string) => string) {
  const child = ownChildXml(parent, [name]) ?? xmlTag(name);
  const changed = change(child);
  return changed === child ? parent : replaceChildren(parent, [name], [changed], later);
}

function changeListStyle(shape: string, change: (list: string) => string): string {
  return rewriteElement(shape, "p:txBody", (body) => changeChild(body, "a:lstStyle", ["a:p"], change));
}
