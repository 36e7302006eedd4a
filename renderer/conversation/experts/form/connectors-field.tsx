import { EXPERT_MAX_CONNECTORS } from "../../../../shared/conversation/index.ts";
import { BatchCheckbox } from "../../../ui-kit/index.ts";
import { useConnectors } from "../../extensions/index.ts";
import { t } from "../texts.ts";
import styles from "./form.module.css";

interface ConnectorsFieldProps {
  readonly names: readonly string[];
  readonly onChange: (names: string[]) => void;
}

/** The connectors that the expert needs for its work. There is nothing to choose while the person has no connectors. */
export function ConnectorsField({ names, onChange }: ConnectorsFieldProps) {
  const { connectors } = useConnectors();
  const gone = names.filter((name) => !connectors.some((connector) => connector.name === name));
  const offered = [...connectors, ...gone.map((name) => ({ name, description: t.goneConnector() }))];
  if (offered.length === 0) return null;
  return (
    <section aria-label={t.connectors()} className={styles.section}>
      <div>
        <h2>{t.connectors()}</h2>
        <p className={styles.remark}>{t.connectorsText()}</p>
      </div>
      <ul className={styles.choices}>
        {offered.map(({ name, description }) => {
          const isChosen = names.includes(name);
          const isFull = !isChosen && names.length >= EXPERT_MAX_CONNECTORS;
          const toggle = () => onChange(isChosen ? names.filter((one) => one !== name) : [...names, name]);
          return (
            <li key={name}>
              {/* biome-ignore lint/a11y/noLabelWithoutControl: the box is a button */}
              <label className={styles.choice} data-chosen={isChosen} data-full={isFull}>
                <BatchCheckbox checked={isChosen} label={name} disabled={isFull} onChange={toggle} />
                <strong>{name}</strong>
                {description && <small>{description}</small>}
              </label>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
