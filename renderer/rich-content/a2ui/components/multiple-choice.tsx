import { useState } from "react";
import { isFoundIn } from "../../../../shared/index.ts";
import { Button, Field, Icon, Popover, SelectChevron, Tag, TextInput } from "../../../ui-kit/index.ts";
import box from "../../box.module.css";
import { t } from "../../texts.ts";
import { INPUTS, optionsOf } from "../inputs.ts";
import { type NodeProps, useBoundValue, useSurface, useText } from "../surface-context.ts";
import styles from "./components.module.css";

const SHOWN_TAGS = 3;
/** With more options than this, they are shown in a pop-up, unless the agent has chosen the display. */
const MAX_CHIPS = 6;

export function MultipleChoice({ node }: NodeProps) {
  const { properties } = node;
  const { surface } = useSurface();
  const label = useText(properties.label);
  const [selected, setSelected] = useBoundValue(node, INPUTS.MultipleChoice);
  const [isOpen, setOpen] = useState(false);
  const [query, setQuery] = useState("");
  const options = optionsOf(surface, node);
  const limit = Number(properties.maxAllowedSelections) || Number.POSITIVE_INFINITY;
  const isFull = limit > 1 && selected.length >= limit;

  function toggle(value: string) {
    if (limit > 1)
      setSelected(selected.includes(value) ? selected.filter((other) => other !== value) : [...selected, value]);
    else {
      setSelected([value]);
      setOpen(false);
    }
  }
  const toggleOf = (value: string) => ({
    "aria-pressed": selected.includes(value),
    disabled: isFull && !selected.includes(value),
    onClick: () => toggle(value),
  });

  if (properties.variant === "chips" || (!properties.variant && options.length <= MAX_CHIPS)) {
    return (
      <Field label={label} hint={isFull && t.atMost({ n: limit })}>
        <fieldset className={styles.chips} aria-label={label || t.options()}>
          {options.map((option) => (
            <Button key={option.value} {...toggleOf(option.value)}>
              {option.label}
            </Button>
          ))}
        </fieldset>
      </Field>
    );
  }

  const chosen = options.filter(({ value }) => selected.includes(value));
  const found = options.filter((option) => isFoundIn([option.label], query));
  const trigger = (
    <Button
      className={styles.trigger}
      aria-label={`${label} ${chosen.map((option) => option.label).join("、") || t.choose()}`}
    >
      {chosen.length === 0 && <span className={box.remark}>{t.choose()}</span>}
      {limit === 1
        ? chosen[0]?.label
        : chosen.slice(0, SHOWN_TAGS).map((option) => <Tag key={option.value}>{option.label}</Tag>)}
      {chosen.length > SHOWN_TAGS && <Tag>{`+${chosen.length - SHOWN_TAGS}`}</Tag>}
      <SelectChevron open={isOpen} />
    </Button>
  );
  return (
    <Field label={label} className={styles.field}>
      <Popover
        label={label || t.options()}
        trigger={trigger}
        open={isOpen}
        onOpenChange={setOpen}
        className={styles.choices}
      >
        <TextInput icon="search" label={t.search()} placeholder={t.search()} value={query} onValueChange={setQuery} />
        <div className={styles.options}>
          {found.map((option) => (
            <Button key={option.value} variant="ghost" {...toggleOf(option.value)}>
              {option.label}
              {selected.includes(option.value) && <Icon name="check" />}
            </Button>
          ))}
        </div>
        {found.length === 0 && <div className={box.remark}>{t.noOptions()}</div>}
        {isFull && (
          <div className={box.remark}>
            {t.atMost({ n: limit })}
            <Button variant="link" onClick={() => setSelected([])}>
              {t.chooseAgain()}
            </Button>
          </div>
        )}
      </Popover>
    </Field>
  );
}
