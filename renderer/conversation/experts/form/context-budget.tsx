import type { ContextBudget } from "../../../../shared/conversation/index.ts";
import { Field, TextInput } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./form.module.css";

export const CONTEXT_LIMITS = ["maxPromptTokens", "maxContextTokens", "maxMessages", "maxContentLengthPerMsg"] as const;

const EXAMPLES = [64_000, 32_000, 20, 4000];

/** The numbers as they were typed, in the order of `CONTEXT_LIMITS`. */
export type BudgetTexts = readonly string[];

export function budgetTexts(budget: ContextBudget | undefined): BudgetTexts {
  return CONTEXT_LIMITS.map((field) => (budget ? String(budget[field]) : ""));
}

/** Reads the typed numbers. Returns null if no budget is set, and a message if something is wrong. */
export function parseContextBudget(texts: BudgetTexts): ContextBudget | null | string {
  const filled = texts.map((text) => text.trim());
  if (filled.every((text) => text === "")) return null;
  if (filled.includes("")) return t.budgetAllOrNothing();
  const [maxPromptTokens = 0, maxContextTokens = 0, maxMessages = 0, maxContentLengthPerMsg = 0] = filled.map((text) =>
    Number.parseInt(text, 10),
  );
  const budget = { maxPromptTokens, maxContextTokens, maxMessages, maxContentLengthPerMsg };
  return Object.values(budget).every((value) => value > 0) ? budget : t.budgetPositive();
}

interface BudgetFieldsProps {
  readonly texts: BudgetTexts;
  readonly onChange: (texts: BudgetTexts) => void;
}

export function BudgetFields({ texts, onChange }: BudgetFieldsProps) {
  return (
    <section aria-label={t.budget()} className={styles.section}>
      <div>
        <h2>{t.budget()}</h2>
        <p className={styles.remark}>{t.budgetText()}</p>
      </div>
      <div className={styles.pair}>
        {CONTEXT_LIMITS.map((field, index) => (
          <Field key={field} label={t[field]()}>
            <TextInput
              inputMode="numeric"
              maxLength={9}
              placeholder={t.example({ n: EXAMPLES[index] ?? "" })}
              value={texts[index]}
              onValueChange={(text) => onChange(texts.with(index, text))}
            />
          </Field>
        ))}
      </div>
    </section>
  );
}
