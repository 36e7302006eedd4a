import { Field, isComposing, Select, TextArea, TextInput } from "../../../../ui-kit/index.ts";
import type { DebugFormField } from "./debug-form.ts";
import { t } from "./texts.ts";
import styles from "./tools.module.css";

interface InputProps {
  readonly field: DebugFormField;
  readonly text: string;
  readonly onChange: (text: string) => void;
  readonly onEnter: () => void;
}

const UNSET = "";

function choicesOf({ kind, enumValues = [], required }: DebugFormField) {
  const choices =
    kind === "boolean"
      ? [
          { value: "true", label: t.yes() },
          { value: "false", label: t.no() },
        ]
      : enumValues.map((value) => ({
          value: JSON.stringify(value),
          label: typeof value === "string" ? value : JSON.stringify(value),
        }));
  return required ? choices : [{ value: UNSET, label: t.unset() }, ...choices];
}

function ArgumentInput({ field, text, onChange, onEnter }: InputProps) {
  const placeholder = field.required ? undefined : t.optional();
  if (field.kind === "enum" || field.kind === "boolean")
    return <Select value={text} options={choicesOf(field)} onChange={onChange} />;
  if (field.kind === "json")
    return (
      <TextArea
        rows={3}
        spellCheck={false}
        placeholder={placeholder ?? "JSON"}
        className={styles.code}
        value={text}
        onValueChange={onChange}
      />
    );
  return (
    <TextInput
      autoComplete="off"
      inputMode={field.kind === "string" ? "text" : "decimal"}
      placeholder={placeholder}
      value={text}
      onValueChange={onChange}
      onKeyDown={({ key, nativeEvent }) => key === "Enter" && !isComposing(nativeEvent) && onEnter()}
    />
  );
}

interface ArgumentFieldProps extends InputProps {
  readonly error: string | undefined;
  /** Chooses the type of a value that can have several types. */
  readonly onVariant: (index: number) => void;
  readonly variantIndex: number;
}

export function ArgumentField({ field, error, onVariant, variantIndex, ...input }: ArgumentFieldProps) {
  const { name, required, variants } = field;
  const shown = variants?.[variantIndex] ?? field;
  return (
    <Field
      label={`${name}${required ? " *" : ""}${variants ? "" : ` · ${shown.typeLabel}`}`}
      hint={shown.description}
      {...(error && { error })}
    >
      {variants && (
        <Select
          label={t.type({ name })}
          width={104}
          value={variantIndex}
          options={variants.map(({ typeLabel }, value) => ({ value, label: typeLabel }))}
          onChange={onVariant}
        />
      )}
      <ArgumentInput field={shown} {...input} />
    </Field>
  );
}
