import { Icon, inLanguage, MaskIcon, Popover } from "../../../ui-kit/index.ts";
import type { CreationOption, OptionTable } from "./creation-options.ts";
import { pickerTrigger } from "./picker-trigger.tsx";
import styles from "./quick-actions.module.css";

interface OptionPickerProps {
  readonly table: OptionTable;
  readonly chosenId: string | undefined;
  readonly onChoose: (id: string) => void;
}

/** Lets the person choose an option. Options with sample pictures are shown in a grid, and others as a list. */
export function OptionPicker({ table, chosenId, onChoose }: OptionPickerProps) {
  const [untouched] = table.options;
  const chosen = table.options.find(({ id }) => id === chosenId) ?? untouched;
  const label = inLanguage(table.name);
  const hasSamples = untouched.picture !== undefined;
  return (
    <Popover
      label={label}
      trigger={pickerTrigger(table.icon, label, chosen === untouched ? undefined : inLanguage(chosen.name))}
      side="top"
      shrinks
      className={hasSamples ? styles.samples : styles.words}
    >
      {(close) =>
        table.options.map((option) => (
          <button
            key={option.id}
            type="button"
            className={hasSamples ? styles.sample : styles.word}
            aria-pressed={option === chosen}
            onClick={() => {
              close();
              onChoose(option.id);
            }}
          >
            <Face option={option} />
            <span>{inLanguage(option.name)}</span>
            {!hasSamples && option === chosen && <Icon name="check" />}
          </button>
        ))
      }
    </Popover>
  );
}

function Face({ option: { sign, picture } }: { readonly option: CreationOption }) {
  if (picture) return <img src={picture} alt="" draggable={false} />;
  return sign ? <MaskIcon src={sign} size={16} /> : null;
}
