import { initialsOf, pickInitialsColours, type Skill } from "../../../../shared/conversation/index.ts";
import styles from "./skill-icon.module.css";

interface SkillIconProps {
  readonly skill: Pick<Skill, "displayName" | "iconUrl">;
  readonly size?: number;
}

/** The icon of a skill, or its initials. Assistive technology ignores it, since the skill's name stands beside it. */
export function SkillIcon({ skill: { displayName, iconUrl }, size = 40 }: SkillIconProps) {
  if (iconUrl) return <img src={iconUrl} alt="" width={size} height={size} draggable={false} className={styles.icon} />;
  const { text: color, background } = pickInitialsColours(displayName);
  const fontSize = Math.max(11, size * 0.4);
  return (
    <span aria-hidden className={styles.icon} style={{ width: size, height: size, fontSize, color, background }}>
      {/* A small icon has room for a single letter. */}
      {size < 24 ? initialsOf(displayName).slice(0, 1) : initialsOf(displayName)}
    </span>
  );
}
