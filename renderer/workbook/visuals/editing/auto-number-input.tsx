import { useEffect, useState } from "react";
import { isComposing, TextInput } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";

interface Props {
  readonly label: string;
  /** Undefined if the setting is automatic. */
  readonly value: number | undefined;
  readonly onChange: (value: number | undefined) => void;
}

/** A field for a number. If it is empty, the chart chooses the value automatically. */
export function AutoNumberInput({ label, value, onChange }: Props) {
  const [text, setText] = useState("");
  useEffect(() => setText(value === undefined ? "" : String(value)), [value]);
  function leave(): void {
    const number = Number(text);
    if (text.trim() === "") {
      if (value !== undefined) onChange(undefined);
    } else if (!Number.isFinite(number)) setText(value === undefined ? "" : String(value));
    else if (number !== value) onChange(number);
  }
  return (
    <TextInput
      label={label}
      inputMode="decimal"
      placeholder={t.appAuto()}
      value={text}
      onValueChange={setText}
      onBlur={leave}
      onKeyDown={(event) => {
        if (event.key !== "Enter" || isComposing(event.nativeEvent)) return;
        event.preventDefault();
        event.currentTarget.blur();
      }}
    />
  );
}
