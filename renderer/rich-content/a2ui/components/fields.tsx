import type { CSSProperties } from "react";
import { Checkbox, Field, NumberField, PasswordField, Slider, TextArea, TextInput } from "../../../ui-kit/index.ts";
import { t } from "../../texts.ts";
import { INPUTS, isValidValue, sliderRange } from "../inputs.ts";
import { type NodeProps, useBoundValue, useText } from "../surface-context.ts";
import styles from "./components.module.css";

const LONG_TEXT_MAX_LENGTH = 2000;

export function TextField({ node }: NodeProps) {
  const { label, placeholder, textFieldType: type, maxLength } = node.properties;
  const [value, setValue] = useBoundValue(node, INPUTS.TextField);
  const isValid = isValidValue(node, value);
  const limit = Number(maxLength) > 0 ? Number(maxLength) : LONG_TEXT_MAX_LENGTH;
  const name = useText(label);
  const text = {
    value,
    onValueChange: setValue,
    placeholder: useText(placeholder),
    maxLength: limit,
    "aria-invalid": !isValid,
  };
  const control = { ...text, label: name || text.placeholder || t.freeText() };
  return (
    <Field
      label={name}
      hint={type === "obscured" ? t.whoSeesSecret() : undefined}
      error={isValid ? undefined : t.invalid()}
      className={styles.field}
    >
      {type === "longText" ? (
        <div className={styles.counted}>
          <TextArea {...control} />
          <span>{`${value.length}/${limit}`}</span>
        </div>
      ) : type === "obscured" ? (
        <PasswordField {...control} autoComplete="new-password" />
      ) : (
        <TextInput {...control} type={type === "number" || type === "date" ? type : "text"} />
      )}
    </Field>
  );
}

export function CheckBox({ node }: NodeProps) {
  const [checked, setChecked] = useBoundValue(node, INPUTS.CheckBox);
  const { label, disabled } = node.properties;
  return <Checkbox label={useText(label)} checked={checked} onChange={setChecked} disabled={disabled === true} />;
}

export function SliderField({ node }: NodeProps) {
  const [value, setValue] = useBoundValue(node, INPUTS.Slider);
  const range = sliderRange(node);
  const label = useText(node.properties.label);
  const control = { ...range, value, onChange: setValue, label: label || `${range.min} – ${range.max}` };
  const decimals = Number.isInteger(range.step) && Number.isInteger(range.min) ? 0 : 2;
  return (
    <Field label={label} className={styles.field}>
      <div className={styles.slider} style={{ "--value": `"${value}"` } as CSSProperties}>
        <Slider {...control} />
        <NumberField {...control} decimals={decimals} />
        <div className={styles.scale} aria-hidden>
          {[0, 0.25, 0.5, 0.75, 1].map((share) => (
            <span key={share}>{share % 1 === 0 && range.min + share * (range.max - range.min)}</span>
          ))}
        </div>
      </div>
    </Field>
  );
}
