/** Keeps the model from writing over words that the person has typed since it read a text. */
import { lastingIds } from "../../../../pptx-runtime/analysis/index.ts";
import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { panelNodeInfos } from "../../../../pptx-runtime/layout-script/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";
import { allNodes, settle } from "../../editor/index.ts";
import { readSlide } from "./tool.ts";

interface TextTarget {
  readonly slide: number;
  readonly id: string;
}

/**
 * All versions of the texts that the model has read or written, by slide and by each id of their element. After an undo,
 * a text is one of these again.
 */
const knownTexts = new Map<string, Set<string>>();

function textsOn(slide: RenderSlide) {
  const texts = new Map(panelNodeInfos(slide).map(({ id, text }) => [id, text]));
  return allNodes(slide.nodes.filter(({ decoration }) => !decoration)).map((node) => ({
    id: node.sourceId,
    // An element's first edit may give it another lasting id, beside the old one.
    keys: [node.sourceId, ...lastingIds(node)].map((id) => `${slide.slideId}/${id}`),
    text: texts.get(node.sourceId) ?? "",
  }));
}

function note(texts: readonly Pick<ReturnType<typeof textsOn>[number], "keys" | "text">[]): void {
  for (const { keys, text } of texts) for (const key of keys) getOrCreate(knownTexts, key, () => new Set()).add(text);
}

export function noteRead(slide: RenderSlide): void {
  note(textsOn(slide));
}

async function textsOf(targets: readonly TextTarget[]) {
  const texts = [...new Set(targets.map(({ slide }) => slide))].map(async (index) => {
    const slide = await readSlide(index).catch(() => undefined);
    return slide ? textsOn(slide).map((text) => ({ ...text, slide: index })) : [];
  });
  return (await Promise.all(texts)).flat();
}

/** Runs an edit that replaces texts. It is refused if one of them has changed since the model read it. */
export async function rewriting<Answer>(targets: readonly TextTarget[], edit: () => Promise<Answer>): Promise<Answer> {
  if (targets.length === 0) return edit();
  await settle("read");
  const isTarget = (text: TextTarget) => targets.some(({ slide, id }) => slide === text.slide && id === text.id);
  const rewritten = (await textsOf(targets)).filter(isTarget);
  const changed = rewritten.filter(({ keys, text }) => {
    const known = keys.flatMap((key) => [...(knownTexts.get(key) ?? [])]);
    return known.length > 0 && !known.includes(text);
  });
  note(rewritten);
  if (changed.length > 0) {
    const present = changed.map(({ id, text }) => `${id} is now ${JSON.stringify(text)}`).join("; ");
    throw new Error(
      `Nothing was applied, since text has changed after you read it: ${present}. Keep what is new in it.`,
    );
  }
  const answer = await edit();
  // An edit can give a table another run-time id.
  const written = new Set(rewritten.flatMap(({ keys }) => keys));
  note((await textsOf(targets)).filter(({ keys }) => keys.some((key) => written.has(key))));
  return answer;
}
