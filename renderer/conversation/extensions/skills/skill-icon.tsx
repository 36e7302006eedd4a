import { initialsOf, pickInitialsColours, type Skill } from "../../../../shared/conversation/index.ts";
import styles from "./skills.module.css";

/** One without a picture goes by its first letter. */
export function SkillIcon({
  skill,
  size = 40,
}: {
  readonly skill: Pick<Skill, "displayName" | "iconUrl">;
  readonly size?: number;
}) {
  const { displayName, iconUrl } = skill;
  if (iconUrl) return <img src={iconUrl} alt="" width={size} height={size} draggable={false} className={styles.icon} />;
  const { text: color, background } = pickInitialsColours(displayName);
  return (
    <span aria-hidden className={styles.icon} style={{ width: size, height: size, color, background }}>
      {initialsOf(displayName)}
    </span>
  );
}
