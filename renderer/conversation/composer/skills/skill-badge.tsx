import { initialsOf, pickInitialsColours, type Skill } from "../../../../shared/conversation/index.ts";
import styles from "./skills.module.css";

/** Decoration beside the skill's name. */
export function SkillBadge({ skill: { displayName, iconUrl } }: { readonly skill: Skill }) {
  if (iconUrl) return <img src={iconUrl} alt="" className={styles.badge} draggable={false} />;
  const { background, text } = pickInitialsColours(displayName);
  return (
    <span aria-hidden className={styles.badge} style={{ background, color: text }}>
      {initialsOf(displayName).slice(0, 1)}
    </span>
  );
}
