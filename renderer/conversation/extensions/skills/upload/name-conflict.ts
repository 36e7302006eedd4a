/** The questions to the person when a skill of the same name exists already. */
import type { SameNameSkill } from "../../../../../shared/conversation/index.ts";
import { defineMessages } from "../../../../ui-kit/index.ts";
import { skillSourceLabel } from "../texts.ts";

interface ConflictDialog {
  readonly title: string;
  readonly message: string;
  readonly confirmLabel: string;
  readonly cancelLabel: string;
  readonly color: "danger";
}

const t = defineMessages({
  overwrite: ["仍然覆盖", "Overwrite it"],
  rename: ["取消并改名", "Cancel and rename"],
  otherPublisher: ["同名技能来自不同发布者", "A skill of this name comes from another publisher"],
  otherPublisherText: [
    "本地已从“{existing}”安装了同名技能“{name}”，现在要从同一来源的另一个发布者安装同名技能。覆盖会丢失原发布者的版本与溯源信息，建议改用其他名称重新安装。",
    "{name} is installed from “{existing}”, and this one comes from another publisher there. Overwriting it loses the first publisher's version and where it came from. Better install this one under another name.",
  ],
  otherSource: ["同名技能来自不同来源", "A skill of this name comes from another source"],
  otherSourceText: [
    "本地已从“{existing}”安装了同名技能“{name}”，现在要从“{incoming}”安装同名技能。跨来源覆盖会丢失原来源的版本与溯源信息，建议改用其他名称重新安装。",
    "{name} is installed from “{existing}”, and this one comes from “{incoming}”. Overwriting it loses the first one's version and where it came from. Better install this one under another name.",
  ],
  again: ["已有同名技能", "There is a skill of this name"],
  againText: [
    "技能“{name}”已经添加过。覆盖后，它原有的文件会被这次选择的文件替换。",
    "{name} was added before. If you overwrite it, the files that you chose take the place of its own.",
  ],
});

const asked = (title: string, message: string): ConflictDialog => ({
  title,
  message,
  confirmLabel: t.overwrite(),
  cancelLabel: t.rename(),
  color: "danger",
});

export function sameNameConflictDialog(
  name: string,
  existingSource: string,
  incomingSource: string,
  isSameSource: boolean,
): ConflictDialog {
  const existing = skillSourceLabel(existingSource);
  const incoming = skillSourceLabel(incomingSource);
  return isSameSource
    ? asked(t.otherPublisher(), t.otherPublisherText({ name, existing }))
    : asked(t.otherSource(), t.otherSourceText({ name, existing, incoming }));
}

/**
 * The question before a skill is replaced by an upload. It counts as somebody else's only if both name an author, and
 * these differ.
 */
export function uploadConflictDialog(existing: SameNameSkill, author: string): ConflictDialog {
  const { displayName, source } = existing;
  const isSameSource = source === "local";
  return !isSameSource || (existing.author && author && existing.author !== author)
    ? sameNameConflictDialog(displayName, source, "local", isSameSource)
    : asked(t.again(), t.againText({ name: displayName }));
}
