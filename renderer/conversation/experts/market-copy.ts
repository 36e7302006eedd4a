/** Turns an expert from the market into a draft for an expert of the person's own. */
import {
  EXPERT_MAX_CONNECTORS,
  EXPERT_MAX_SKILLS,
  type ExpertDraft,
  findModel,
  type ModelConfig,
} from "../../../shared/conversation/index.ts";
import type { ExpertRecord } from "../agents/index.ts";

type Copy = Partial<ExpertDraft> & Pick<ExpertDraft, "displayName">;

/** Uses the person's own models of the same names. Without such a model, the expert uses that of the conversation. */
export function draftFromMarket(expert: ExpertRecord, models: readonly ModelConfig[]): Copy {
  const { displayName, avatar, category, roleDescription, personality, skills, requiredConnectors } = expert;
  const model = findModel(models, expert.defaultModel, expert.providerProfileId);
  const imageModel = expert.imageModel ? findModel(models, expert.imageModel, expert.imageAccountRef) : undefined;
  return {
    displayName,
    avatar,
    breedId: category,
    roleDescription,
    personality,
    skills: skills.slice(0, EXPERT_MAX_SKILLS),
    requiredConnectors: requiredConnectors.slice(0, EXPERT_MAX_CONNECTORS),
    defaultModel: model?.name ?? "",
    accountRef: model?.accountRef ?? "",
    imageModel: imageModel?.name ?? "",
    imageAccountRef: imageModel?.accountRef ?? "",
  };
}

/** A free name for a copy that the person is about to change. */
export function customizedExpertName(name: string, taken: readonly string[]): string {
  const base = `${name.trim()} - 自定义`;
  let free = base;
  for (let next = 2; taken.includes(free); next++) free = `${base} ${next}`;
  return free;
}
