import type { BlockOf, RichBlock } from "./records.ts";

export type Question = BlockOf<"interactive">;

export interface QuestionGroup {
  readonly grouped: true;
  readonly groupId: string;
  readonly blocks: Question[];
}

export const CONFIRM_ID = "__confirm__";
export const CANCEL_ID = "__cancel__";

/**
 * Groups questions that are answered together: those with the same `groupId`, and adjacent ones without any. A group is
 * shown in the place of its first question.
 */
export function groupInteractiveBlocks(blocks: readonly RichBlock[]): (RichBlock | QuestionGroup)[] {
  const isLoose = (block?: RichBlock) => block?.kind === "interactive" && !block.groupId;
  const groups = new Map<string, QuestionGroup>();
  let runId = "";
  return blocks.flatMap((block, index): RichBlock | QuestionGroup | [] => {
    if (block.kind !== "interactive") return block;
    if (isLoose(block) && !isLoose(blocks[index - 1])) {
      if (!isLoose(blocks[index + 1])) return block;
      runId = `__auto_${block.id}`;
    }
    const groupId = block.groupId || runId;
    const known = groups.get(groupId);
    const group = known ?? { grouped: true, groupId, blocks: [] };
    groups.set(groupId, group);
    group.blocks.push(block);
    return known ? [] : group;
  });
}

export interface Answer {
  /** The ids of the selected options, in the order of their selection. */
  readonly selected: readonly string[];
  readonly freeText?: string;
  readonly note?: string;
}

export function formatChoiceReply(
  { interactiveType, options, messageTemplate }: Pick<Question, "interactiveType" | "options" | "messageTemplate">,
  { selected, freeText, note }: Answer,
): string {
  if (interactiveType === "confirm") return (selected[0] === CONFIRM_ID ? "确认" : "取消") + (note ? ` — ${note}` : "");
  const labels = selected
    .flatMap((id) => options.find((option) => option.id === id) ?? [])
    .map(({ emoji, label }) => (emoji ? `${emoji} ${label}` : label))
    .join(", ");
  const remark = note ? `（${note}）` : "";
  if (freeText) return (labels ? `${labels}：${freeText}` : freeText) + remark;
  return messageTemplate ? messageTemplate.replace("{selection}", () => labels) : `我选了：${labels}${remark}`;
}
