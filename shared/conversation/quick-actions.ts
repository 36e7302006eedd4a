/** Kinds of work that a person can ask for by a chip in their message. */
export const QUICK_ACTIONS = ["幻灯片", "智能网页", "文档报告", "数据表格"] as const;
export type QuickAction = (typeof QUICK_ACTIONS)[number];

export function quickActionToken(action: QuickAction): string {
  return `[[quick_action:${action}]]`;
}

/** The first that the text names. */
export function quickActionIn(text: string): QuickAction | undefined {
  const label = /\[\[quick_action:([^\]\n]+)\]\]/.exec(text)?.[1];
  return QUICK_ACTIONS.find((action) => action === label);
}

/** As people would read it aloud: chips say their names. */
export function withoutTokens(text: string): string {
  return text.replace(/\[\[(?:skill|quick_action):([^\]\n]+)\]\]/g, "$1");
}
