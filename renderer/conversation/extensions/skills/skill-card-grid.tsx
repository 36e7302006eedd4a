import { useEffect } from "react";
import { Link } from "react-router";
import { IconButton, Tag, Tooltip } from "../../../ui-kit/index.ts";
import { skillPath } from "../../base/index.ts";
import styles from "./skill-card-grid.module.css";
import { SkillIcon } from "./skill-icon.tsx";
import { skillCatalogue } from "./skill-store.ts";
import { t } from "./texts.ts";

interface SkillCardGridProps {
  readonly label: string;
  readonly names: readonly string[];
  readonly onRemove?: (name: string) => void;
}

/** The skills of an expert. Those that were deleted or switched off are marked. */
export function SkillCardGrid({ label, names, onRemove }: SkillCardGridProps) {
  const { skills, status } = skillCatalogue.useCatalogue();
  useEffect(() => skillCatalogue.follow(), []);
  return (
    <ul aria-label={label} className={styles.grid}>
      {names.map((name) => {
        const skill = skills.find((one) => one.name === name);
        const displayName = skill?.displayName ?? name;
        return (
          <li key={name} className={styles.card}>
            <SkillIcon skill={{ ...skill, displayName }} size={28} />
            <Tooltip content={displayName}>
              {skill && !onRemove ? (
                <Link to={skillPath(name)} data-link="quiet">
                  {displayName}
                </Link>
              ) : (
                <span>{displayName}</span>
              )}
            </Tooltip>
            {skill?.enabled && <Tag>{skill.category ?? t.otherCategory()}</Tag>}
            {skill?.enabled === false && <Tag color="orange">{t.off()}</Tag>}
            {!skill && <Tag>{status === "loading" ? t.loading() : t.gone()}</Tag>}
            {onRemove && (
              <IconButton icon="close" size="xs" label={t.take({ name: displayName })} onClick={() => onRemove(name)} />
            )}
          </li>
        );
      })}
    </ul>
  );
}
