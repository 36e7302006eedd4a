/** The rows that the pane's sections are made of. Each reports a failure of the edit that it starts. */
import { EMU_PER_PT } from "../../../../shared/index.ts";
import { Field, NumberField, type Option, Select, Slider } from "../../../ui-kit/index.ts";
import { reportFailure } from "../../editor/index.ts";
import { t } from "../texts.ts";
import { ThemeColorButton } from "../theme-colors.tsx";
import { opaque, recolored, transparencyOf, withTransparency } from "../transparency.ts";

type Change<Value> = (value: Value) => unknown;

export function reporting<Value>(change: Change<Value>): (value: Value) => void {
  return (value) => void Promise.resolve(change(value)).catch(reportFailure);
}

type Labels<Value extends string> = Readonly<Record<Value, () => string>>;

export function optionsOf<Value extends string>(labels: Labels<Value>): Option<Value>[] {
  const options: Option<Value>[] = [];
  for (const value in labels) options.push({ value, label: labels[value]() });
  return options;
}

interface RowProps<Value> {
  readonly label: string;
  readonly value: Value;
  readonly onChange: Change<Value>;
}

export function ChoiceRow<Value extends string>(props: {
  readonly label: string;
  readonly labels: Labels<Value>;
  readonly value: string | undefined;
  readonly onChange: Change<Value>;
}) {
  const options = optionsOf(props.labels);
  const value = options.find((option) => option.value === props.value)?.value;
  return (
    <Field label={props.label}>
      <Select value={value} options={options} onChange={reporting(props.onChange)} />
    </Field>
  );
}

/** A slider for an amount. It sends its value when it is let go, so that a drag is one step of the history. */
export function AmountRow({
  label,
  value,
  onChange,
  unit = "%",
  max = 100,
}: RowProps<number> & { readonly unit?: string; readonly max?: number }) {
  const send = reporting(onChange);
  return (
    <Field label={label}>
      <Slider value={Math.min(value, max)} max={max} onCommit={send} />
      <NumberField value={value} min={0} max={max} decimals={1} unit={unit} width={76} onChange={send} />
    </Field>
  );
}

/** A length, which is given in EMU and shown in points. */
export function PointsRow({ label, value, onChange }: RowProps<number>) {
  const send = (points: number) => onChange(Math.round(points * EMU_PER_PT));
  return <AmountRow label={label} value={value / EMU_PER_PT} unit={t.pt()} onChange={send} />;
}

/**
 * A colour and its transparency. `onChange` gets a function that changes a colour, so that several elements each keep
 * what wasn't touched.
 */
export function ColorRows({
  color,
  onChange,
}: {
  readonly color: string;
  readonly onChange: Change<(before: string) => string>;
}) {
  const send = reporting(onChange);
  return (
    <>
      <Field label={t.color()}>
        <ThemeColorButton
          value={opaque(color)}
          onPick={(choice) => send((before) => recolored(before, choice.color))}
        />
      </Field>
      <AmountRow
        label={t.transparency()}
        value={transparencyOf(color)}
        onChange={(percent) => send((before) => withTransparency(before, percent))}
      />
    </>
  );
}
