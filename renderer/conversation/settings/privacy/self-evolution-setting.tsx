import { useEffect, useState } from "react";
import { SELF_EVOLUTIONS, type SelfEvolution } from "../../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../../shared/index.ts";
import { Icon } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { changeSetting } from "../change.ts";
import { SettingsSection } from "../settings-section.tsx";
import styles from "./privacy.module.css";
import { saveSelfEvolutionPolicy } from "./self-evolution.ts";
import { t } from "./texts.ts";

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
  const [selected, setSelected] = useState<SelfEvolution>();
  useEffect(() => runUnobserved(async () => setSelected((await callBackend("selfEvolution")).selfEvolution)), []);
  if (!selected) return null;

  const choose = (value: SelfEvolution) =>
    changeSetting({
      from: selected,
      to: value,
      show: setSelected,
      write: () => saveSelfEvolutionPolicy(value).then(() => value),
    });
  return (
    <SettingsSection title={t.evolution()} description={t.evolutionText()}>
      <div role="radiogroup" aria-label={t.evolution()} className={styles.options}>
        {SELF_EVOLUTIONS.map((value) => (
          <SelfEvolutionOptionRow
            key={value}
            option={{ value, label: t[value](), description: t[`${value}Text`]() }}
            isSelected={value === selected}
            onSelect={() => choose(value)}
          />
        ))}
      </div>
    </SettingsSection>
  );
}
