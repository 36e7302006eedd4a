import { useEffect } from "react";
import { SELF_EVOLUTIONS, type SelfEvolution } from "../../../../shared/conversation/index.ts";
import { Icon } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { createSetting } from "../setting.ts";
import { SettingsSection } from "../settings-section.tsx";
import styles from "./privacy.module.css";
import { saveSelfEvolutionPolicy } from "./self-evolution.ts";
import { t } from "./texts.ts";

const selfEvolution = createSetting<SelfEvolution>({
  read: async () => (await callBackend("selfEvolution")).selfEvolution,
  write: (value) => saveSelfEvolutionPolicy(value).then(() => value),
});

interface Option {
  readonly value: SelfEvolution;
  readonly label: string;
  readonly description: string;
}

interface RowProps {
  readonly option: Option;
  readonly isSelected: boolean;
  readonly onSelect: () => void;
}

function SelfEvolutionOptionRow({ option: { value, label, description }, isSelected, onSelect }: RowProps) {
  return (
    <label className={styles.option}>
      <input type="radio" name="self-evolution" value={value} checked={isSelected} onChange={onSelect} />
      <span>
        {label}
        <small>{description}</small>
      </span>
      {isSelected && <Icon name="check" />}
    </label>
  );
}

export function SelfEvolutionSetting() {
  const { value: selected } = selfEvolution.useSetting();
  useEffect(() => void selfEvolution.load(), []);
  if (!selected) return null;
  return (
    <SettingsSection title={t.evolution()} description={t.evolutionText()}>
      <div role="radiogroup" aria-label={t.evolution()} className={styles.options}>
        {SELF_EVOLUTIONS.map((value) => (
          <SelfEvolutionOptionRow
            key={value}
            option={{ value, label: t[value](), description: t[`${value}Text`]() }}
            isSelected={value === selected}
            onSelect={() => selfEvolution.change(value)}
          />
        ))}
      </div>
    </SettingsSection>
  );
}
