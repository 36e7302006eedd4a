import { classNames } from "../class-names.ts";
import styles from "./icon.module.css";
import { MaskIcon } from "./icon.tsx";

export const EXPERT_DEBATE_ICON = "/icons/expert-debate.svg";
const DEFAULT_TASK_ICON = "/icons/menu/default-task.svg";
/** Threads of this type keep their icon even while the composer doesn't offer it. */
const MUSIC_LABEL = "音乐生成";

export interface TaskType {
  readonly label: string;
  readonly icon: string;
  readonly show: boolean;
}

/** The icon of the longest task type's label that the title contains. */
export function taskIconForTitle(title: string, taskTypes: readonly TaskType[]): string {
  const named = taskTypes.filter(({ label, show }) => (show || label === MUSIC_LABEL) && title.includes(label));
  return named.sort((a, b) => b.label.length - a.label.length)[0]?.icon ?? DEFAULT_TASK_ICON;
}

interface ThreadTaskIconProps {
  readonly title?: string;
  readonly taskTypes: readonly TaskType[];
  readonly iconSrc?: string;
  readonly className?: string;
}

export function ThreadTaskIcon({ title = "", taskTypes, iconSrc, className }: ThreadTaskIconProps) {
  const src = iconSrc ?? taskIconForTitle(title, taskTypes);
  return <MaskIcon src={src} size={16} className={classNames(styles.task, className)} />;
}
