import { twoDigits } from "../../../../shared/index.ts";
import { Select } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./form.module.css";

const MINUTE_STEP = 5;

const HOURS = Array.from({ length: 24 }, (_, hour) => twoDigits(hour));
const MINUTES = Array.from({ length: 60 / MINUTE_STEP }, (_, step) => twoDigits(step * MINUTE_STEP));

interface TimeFieldProps {
  /** The time as "09:30", with or without seconds. */
  readonly value: string;
  /** Is called with a time without seconds. */
  readonly onChange: (time: string) => void;
}

/**
 * A field for a time. The browser's own would follow the browser's language, and show "09:30 AM" between Chinese words.
 */
export function TimeField({ value, onChange }: TimeFieldProps) {
  const [hour = "", minute = ""] = value.split(":");
  // Agents can choose any minute, so the current one may be missing in the list.
  const minutes = MINUTES.includes(minute) ? MINUTES : [...MINUTES, minute].sort();
  return (
    <span className={styles.time}>
      <Select
        label={t.hourOfDay()}
        width={72}
        value={hour}
        options={HOURS.map((one) => ({ value: one, label: one }))}
        onChange={(next) => onChange(`${next}:${minute}`)}
      />
      <span aria-hidden>:</span>
      <Select
        label={t.minuteOfHour()}
        width={72}
        value={minute}
        options={minutes.map((one) => ({ value: one, label: one }))}
        onChange={(next) => onChange(`${hour}:${next}`)}
      />
    </span>
  );
}
