import { Select } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./form.module.css";

const MINUTE_STEP = 5;

const twoDigits = (value: number) => String(value).padStart(2, "0");
const HOURS = Array.from({ length: 24 }, (_, hour) => twoDigits(hour));
const MINUTES = Array.from({ length: 60 / MINUTE_STEP }, (_, step) => twoDigits(step * MINUTE_STEP));

interface TimeFieldProps {
  /** "09:30", or with seconds. */
  readonly value: string;
  /** Without seconds. */
  readonly onChange: (time: string) => void;
}

/** The browser's own field follows its language, which would show "09:30 AM" between Chinese words. */
export function TimeField({ value, onChange }: TimeFieldProps) {
  const [hour = "", minute = ""] = value.split(":");
  // An agent may have chosen any minute.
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
