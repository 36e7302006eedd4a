/** Tells agents where a deck still shows a phrase that they have replaced, since no edit reaches every text. */
import { escapeRegExp, getOrCreate, shortened } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { depthFirst } from "./node-ids.ts";
import { collectNodeInfos } from "./node-infos.ts";
import { TEMPLATE_TEXT_USAGE, type TemplateTargets } from "./template-texts.ts";

interface Replacement {
  readonly find: string;
  readonly replace: string;
  /** Whether the phrase was only replaced with exactly these capitals. */
  readonly matchCase?: boolean | undefined;
}

/** In characters: the text around the phrase only has to be recognised. */
const MAX_EXCERPT = 80;
const ADVICE = "Finish what belongs to the task; charts take the op setChartText.";
const TEMPLATE_ADVICE =
  "What stands in the master or layout itself is out of reach here, so tell the user, who can change it in the slide master view.";

/** With `targetsBySlide`, the sender of ops can also change the texts of masters and layouts that have a target there. */
export function formatPhraseLeft(
  slides: readonly RenderSlide[],
  replacement: Replacement,
  targetsBySlide: readonly TemplateTargets[] = [],
): string | undefined {
  const excerptOf = excerptFinder(replacement);
  const places = new Map<string, number[]>();
  const advice = new Set<string>();
  for (const [slideIndex, slide] of slides.entries()) {
    const nodes = depthFirst(slide.nodes);
    for (const [at, { id, type, locked, text }] of collectNodeInfos(slide).entries()) {
      const node = nodes[at];
      const shown = node?.type === "chart" ? node.labels.map((label) => label.text).join("\n") : text;
      const excerpt = excerptOf(shown);
      if (excerpt === undefined) continue;
      const target = locked && targetsBySlide[slideIndex]?.get(id);
      const inTemplate = target ? `the master or layout, target ${JSON.stringify(target)}` : "the master or layout";
      const place = locked ? inTemplate : `${type} ${id}`;
      advice.add(target ? TEMPLATE_TEXT_USAGE : locked ? TEMPLATE_ADVICE : ADVICE);
      getOrCreate(places, `${place} (${JSON.stringify(excerpt)})`, () => []).push(slideIndex);
    }
  }
  if (places.size === 0) return undefined;
  const listed = [...places].map(([place, indexes]) => `${place} on slideIndex ${[...new Set(indexes)].join(", ")}`);
  return `${JSON.stringify(replacement.find)} is still shown in ${listed.join("; ")}. ${[...advice].join(" ")}`;
}

/** The phrase as it may be written at the beginning of a sentence, within one, or in capitals. Names keep theirs. */
function capitalForms(phrase: string): string[] {
  const [first = ""] = phrase;
  const others = phrase.slice(first.length);
  const small = first.toLowerCase() + others;
  const forms = [phrase, first.toUpperCase() + others, phrase.toUpperCase()];
  return [...new Set(small === small.toLowerCase() ? [...forms, small] : forms)];
}

/** Finds the line with the phrase, which may be wrapped. What already says the replacement doesn't count. */
function excerptFinder({ find, replace, matchCase }: Replacement): (text: string) => string | undefined {
  const patterns = (matchCase ? [find] : capitalForms(find)).map(
    (form) => new RegExp([...form].map((each) => (each === " " ? "[ \\n]" : escapeRegExp(each))).join("\\n?"), "u"),
  );
  const isExpanded = replace.toLowerCase().includes(find.toLowerCase());
  return (text) => {
    const others = isExpanded ? text.replaceAll(replace, "") : text;
    for (const pattern of patterns) {
      const found = pattern.exec(others);
      if (!found) continue;
      const start = found.input.lastIndexOf("\n", found.index) + 1;
      const end = found.input.indexOf("\n", found.index + found[0].length);
      return shortened(found.input.slice(start, end < 0 ? undefined : end).replaceAll("\n", " "), MAX_EXCERPT);
    }
    return undefined;
  };
}
