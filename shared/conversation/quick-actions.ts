import { chipsIn } from "./chips.ts";

/** Kinds of work that a person can choose with a chip in their message. */
export const QUICK_ACTIONS = ["幻灯片", "智能网页", "文档报告", "数据表格", "创意海报", "音乐生成"] as const;
export type QuickAction = (typeof QUICK_ACTIONS)[number];

export function quickActionToken(action: QuickAction): string {
  return `[[quick_action:${action}]]`;
}

/** The first kind of work that the text names. */
export function quickActionIn(text: string): QuickAction | undefined {
  const label = chipsIn(text).find(({ isSkill }) => !isSkill)?.name;
  return QUICK_ACTIONS.find((action) => action === label);
}
