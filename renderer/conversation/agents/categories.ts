import { type AgentRecord, EXPERT_CATEGORIES, type ExpertCategory } from "../../../shared/conversation/index.ts";
import { isOneOf } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";

const LABELS = defineMessages({
  office: ["综合办公", "Office"],
  writing: ["文案写作", "Writing"],
  data: ["数据分析", "Data"],
  marketing: ["市场营销", "Marketing"],
  finance: ["财务税务", "Finance"],
  people: ["人力行政", "People"],
  legal: ["法务合规", "Legal"],
  engineering: ["产品研发", "Engineering"],
  learning: ["学习教育", "Learning"],
});

export function categoryOf({ breedId = "" }: Pick<AgentRecord, "breedId">): ExpertCategory {
  return isOneOf(breedId, EXPERT_CATEGORIES) ? breedId : "office";
}

export function categoryLabel(category: ExpertCategory): string {
  return LABELS[category]();
}
