import { format } from "numfmt";
import { useState } from "react";
import { orElse } from "../../../../shared/index.ts";
import { numberColor, shownNumber } from "../../../../xlsx-runtime/numbers/index.ts";
import { Checkbox, Field, NumberField, Select, TextInput } from "../../../ui-kit/index.ts";
import { view } from "../../view/index.ts";
import styles from "./format-cells.module.css";
import type { FormPageProps } from "./format-cells-dialog.tsx";
import {
  CATEGORIES,
  CATEGORY_NAMES,
  CURRENCY_SYMBOLS,
  firstChoice,
  NEGATIVE_STYLES,
  type NumberFormatSpec,
  numberFormatCode,
  PATTERN_FIELD_NAMES,
  PATTERN_FIELDS,
  type PatternFieldName,
  readPattern,
} from "./number-formats.ts";
import { t } from "./texts.ts";

function show(pattern: string, value: string | number | boolean | null, date1904 = false): string {
  const shown =
    typeof value === "number"
      ? shownNumber(pattern, value, date1904)
      : orElse(() => format(pattern, value ?? ""), undefined);
  return shown ?? "####";
}

interface NumberPageProps extends FormPageProps {
  readonly sample: string | number | boolean | null;
}

export function NumberPage({ form, change, sample }: NumberPageProps) {
  const [spec, setSpec] = useState(() => readPattern(form.pattern));
  function choose(next: NumberFormatSpec) {
    setSpec(next);
    change({ pattern: numberFormatCode(next) });
  }
  const pattern = numberFormatCode(spec);
  return (
    <div className={styles.number}>
      <ul aria-label={t.category()} className={styles.categories}>
        {CATEGORY_NAMES.map((category) => (
          <li key={category}>
            <button
              type="button"
              aria-pressed={category === spec.category}
              onClick={() =>
                choose(category === "custom" ? { category, custom: form.pattern || "General" } : firstChoice(category))
              }
            >
              {CATEGORIES[category].label()}
            </button>
          </li>
        ))}
      </ul>
      <div className={styles.options}>
        <Field label={t.sample()} layout="row">
          <output className={styles.sample} style={{ color: numberColor(pattern, Number(sample)) }}>
            {show(pattern, sample, view.lazyWorkbookRef.current?.file.date1904)}
          </output>
        </Field>
        <SpecFields spec={spec} choose={choose} />
      </div>
    </div>
  );
}

interface SpecFieldsProps {
  readonly spec: NumberFormatSpec;
  readonly choose: (next: NumberFormatSpec) => void;
}

/** A field for each choice that the category has. */
function SpecFields({ spec, choose }: SpecFieldsProps) {
  const patterns: Pick<NumberFormatSpec, "category"> & { readonly [Name in PatternFieldName]?: string } = spec;
  return (
    <>
      {spec.category === "general" && <p className={styles.note}>{t.generalNote()}</p>}
      {spec.category === "text" && <p className={styles.note}>{t.textNote()}</p>}
      {PATTERN_FIELD_NAMES.map((field) => {
        const value = patterns[field];
        return (
          value && (
            <PatternField
              key={field}
              field={field}
              value={value}
              onChange={(pattern) => choose({ ...spec, [field]: pattern })}
            />
          )
        );
      })}
      {"custom" in spec && (
        <Field label={t.code()}>
          <TextInput
            spellCheck={false}
            maxLength={255}
            value={spec.custom}
            onValueChange={(custom) => choose({ ...spec, custom })}
          />
        </Field>
      )}
      {"decimals" in spec && (
        <Field label={t.decimals()} layout="row">
          <NumberField
            value={spec.decimals}
            min={0}
            max={30}
            decimals={0}
            width={72}
            onChange={(decimals) => choose({ ...spec, decimals })}
          />
        </Field>
      )}
      {"symbol" in spec && (
        <Field label={t.symbol()} layout="row">
          <Select
            width={72}
            value={spec.symbol || "-"}
            options={CURRENCY_SYMBOLS.map((symbol) => ({ value: symbol || "-", label: symbol || t.noSymbol() }))}
            onChange={(symbol) => choose({ ...spec, symbol: symbol === "-" ? "" : symbol })}
          />
        </Field>
      )}
      {"thousands" in spec && (
        <Checkbox
          label={t.thousands()}
          checked={spec.thousands}
          onChange={(thousands) => choose({ ...spec, thousands })}
        />
      )}
      {"negative" in spec && (
        <Field label={t.negative()} layout="row">
          <Select
            width={140}
            value={spec.negative}
            options={NEGATIVE_STYLES.map((negative) => ({
              value: negative,
              label: show(numberFormatCode({ ...spec, negative }), -1234.1),
              preview: (
                <span data-red={negative.startsWith("red") || undefined} className={styles.negative}>
                  {show(numberFormatCode({ ...spec, negative }), -1234.1)}
                </span>
              ),
            }))}
            onChange={(negative) => choose({ ...spec, negative })}
          />
        </Field>
      )}
    </>
  );
}

interface PatternFieldProps {
  readonly field: PatternFieldName;
  readonly value: string;
  readonly onChange: (pattern: string) => void;
}

function PatternField({ field, ...picked }: PatternFieldProps) {
  const { patterns, sample } = PATTERN_FIELDS[field];
  const options = patterns.map((pattern) => ({ value: pattern, label: show(pattern, sample) }));
  return (
    <Field label={t.type()} layout="row">
      <Select width={220} options={options} {...picked} />
    </Field>
  );
}
