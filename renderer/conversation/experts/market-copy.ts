/** An expert of the market as the draft of one's own. */
import type { ExpertDraft } from "../../../shared/conversation/index.ts";
import type { ExpertRecord } from "../agents/index.ts";

export function draftFromMarket(expert: ExpertRecord): Partial<ExpertDraft> & Pick<ExpertDraft, "displayName"> {
  const { displayName, avatar, category, roleDescription, personality } = expert;
  return { displayName, avatar, breedId: category, roleDescription, personality };
}

/** The name of a copy that the person is about to change. */
export function customizedExpertName(name: string, taken: readonly string[]): string {
  const base = `${name.trim()} - 自定义`;
  let free = base;
  for (let next = 2; taken.includes(free); next++) free = `${base} ${next}`;
  return free;
}
