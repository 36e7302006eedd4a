import { format } from "numfmt";
import { useState } from "react";
import { Checkbox, Field, NumberField, type Option, Select, TextInput } from "../../../ui-kit/index.ts";
import styles from "./format-cells.module.css";
import type { FormPageProps } from "./format-cells-dialog.tsx";
import { t } from "./messages.ts";
import {
  CURRENCY_SYMBOLS,
  DATE_PATTERNS,
  FIRST_CHOICES,
  FRACTION_PATTERNS,
  NEGATIVE_STYLES,
  type NumberCategory,
  type NumberFormatSpec,
  numberFormatCode,
  TIME_PATTERNS,
} from "./number-codes.ts";
import { CATEGORIES, readPattern } from "./read-pattern.ts";

const LABELS: Readonly<Record<NumberCategory, () => string>> = {
  general: t.dlgFcNumGeneral,
  number: t.dlgFcNumNumber,
  currency: t.dlgFcNumCurrency,
  accounting: t.dlgFcNumAccounting,
  date: t.dlgFcNumDate,
  time: t.dlgFcNumTime,
  percentage: t.dlgFcNumPercentage,
  fraction: t.dlgFcNumFraction,
  scientific: t.dlgFcNumScientific,
  text: t.dlgFcNumText,
  custom: t.dlgFcNumCustom,
};

/** The 2nd of January 2026, in the afternoon: its parts can be told apart. */
const SAMPLE_DAY = 46_024.5678;

function show(pattern: string, value: string | number | boolean | null): string {
  try {
    return format(pattern, value ?? "", { locale: "zh-CN", throws: true });
  } catch {
    return "####";
  }
}

const samples = (patterns: readonly string[], value: number): Option<string>[] =>
  patterns.map((pattern) => ({ value: pattern, label: show(pattern, value) }));

interface NumberPageProps extends FormPageProps {
  readonly sample: string | number | boolean | null;
}

export function NumberPage({ form, change, sample }: NumberPageProps) {
  const [spec, setSpec] = useState(() => readPattern(form.pattern));
  function choose(next: NumberFormatSpec) {
    setSpec(next);
    change({ pattern: numberFormatCode(next) });
  }
  return (
    <div className={styles.number}>
      <ul aria-label={t.category()} className={styles.categories}>
        {CATEGORIES.map((category) => (
          <li key={category}>
            <button
              type="button"
              aria-pressed={category === spec.category}
              onClick={() =>
                choose(
                  category === "custom" ? { category, custom: form.pattern || "General" } : FIRST_CHOICES[category],
                )
              }
            >
              {LABELS[category]()}
            </button>
          </li>
        ))}
      </ul>
      <div className={styles.options}>
        <Field label={t.sample()} layout="row">
          <output className={styles.sample}>{show(numberFormatCode(spec), sample)}</output>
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

function SpecFields({ spec, choose }: SpecFieldsProps) {
  switch (spec.category) {
    case "general":
      return <p className={styles.note}>{t.generalNote()}</p>;
    case "text":
      return <p className={styles.note}>{t.textNote()}</p>;
    case "date":
      return (
        <PatternField
          options={samples(DATE_PATTERNS, SAMPLE_DAY)}
          value={spec.datePattern}
          onChange={(datePattern) => choose({ ...spec, datePattern })}
        />
      );
    case "time":
      return (
        <PatternField
          options={samples(TIME_PATTERNS, SAMPLE_DAY)}
          value={spec.timePattern}
          onChange={(timePattern) => choose({ ...spec, timePattern })}
        />
      );
    case "fraction":
      return (
        <PatternField
          options={samples(FRACTION_PATTERNS, 5.25)}
          value={spec.fractionPattern}
          onChange={(fractionPattern) => choose({ ...spec, fractionPattern })}
        />
      );
    case "custom":
      return (
        <Field label={t.code()}>
          <TextInput spellCheck={false} value={spec.custom} onValueChange={(custom) => choose({ ...spec, custom })} />
        </Field>
      );
    default:
      return (
        <>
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
          {spec.category === "number" && (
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
}

interface PatternFieldProps {
  readonly options: readonly Option<string>[];
  readonly value: string;
  readonly onChange: (pattern: string) => void;
}

function PatternField(props: PatternFieldProps) {
  return (
    <Field label={t.type()} layout="row">
      <Select width={220} {...props} />
    </Field>
  );
}
