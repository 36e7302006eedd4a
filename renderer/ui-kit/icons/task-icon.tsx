import { classNames } from "../class-names.ts";
import styles from "./icon.module.css";
import { MaskIcon } from "./icon.tsx";

export const EXPERT_DEBATE_ICON = "/icons/expert-debate.svg";
const DEFAULT_TASK_ICON = "/icons/menu/default-task.svg";
/** Threads of this type keep their icon even while the composer doesn't offer it. */
const MUSIC_LABEL = "音乐生成";

export interface TaskType {
  readonly label: string;
  /** The name of an icon or the path of a file. */
  readonly icon: string;
  readonly show: boolean;
}

/** The icon of the longest task type's label that the title contains. */
export function taskIconForTitle(
  title: string,
  taskTypes: readonly TaskType[],
  fallback: string = DEFAULT_TASK_ICON,
): string {
  const named = taskTypes.filter(({ label, show }) => (show || label === MUSIC_LABEL) && title.includes(label));
  return named.sort((a, b) => b.label.length - a.label.length)[0]?.icon ?? fallback;
}

interface ThreadTaskIconProps {
  readonly title?: string;
  readonly taskTypes: readonly TaskType[];
  readonly iconSrc?: string;
  /** The icon for a title without a type. */
  readonly fallback?: string;
  readonly size?: number;
  readonly className?: string;
}

export function ThreadTaskIcon({
  title = "",
  taskTypes,
  iconSrc,
  fallback,
  size = 16,
  className,
}: ThreadTaskIconProps) {
  const icon = iconSrc ?? taskIconForTitle(title.trim(), taskTypes, fallback);
  const place = icon.startsWith("/") ? { src: icon } : { name: icon };
  return <MaskIcon {...place} size={size} className={classNames(styles.task, className)} />;
}
