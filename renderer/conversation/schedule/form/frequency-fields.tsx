/** The fields for how often a task runs, with a row of controls for each kind of frequency. */
import {
  dateText,
  INTERVAL_UNITS,
  type IntervalUnit,
  type TaskFrequency,
  timeOfText,
} from "../../../../shared/conversation/index.ts";
import { Checkbox, Field, NumberField, SegmentedControl, Select } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { WEEKDAY_LETTERS } from "../weekdays.ts";
import { DatePicker } from "./date-picker.tsx";
import styles from "./form.module.css";
import { TimeField } from "./time-field.tsx";

const FIRST_TIME = "09:00:00";
const DAY_MS = 86_400_000;
const WEEKDAYS = ["1", "2", "3", "4", "5", "6", "7"];
const MAX_INTERVAL = 999;

type Type = TaskFrequency["type"];

const LABELS: Readonly<Record<Type, () => string>> = {
  daily: t.daily,
  weekday: t.weekly,
  interval: t.interval,
  once: t.once,
};
const TYPES: readonly Type[] = ["daily", "weekday", "interval", "once"];

const UNITS: Readonly<Record<IntervalUnit, () => string>> = { minute: t.minute, hour: t.hour, day: t.day };

/** Converts a frequency to another kind, and keeps its time and end where that kind has them. */
function converted(type: Type, before: TaskFrequency): TaskFrequency {
  const time =
    before.type === "once"
      ? `${before.executeTime.slice(11)}:00`
      : before.type === "interval"
        ? FIRST_TIME
        : before.time;
  const ending = before.type !== "once" && before.endAt ? { endAt: before.endAt } : {};
  switch (type) {
    case "once": {
      const today = `${dateText(Date.now())} ${time.slice(0, 5)}`;
      const isPast = timeOfText(today) <= Date.now();
      return { type, executeTime: isPast ? `${dateText(Date.now() + DAY_MS)} ${time.slice(0, 5)}` : today };
    }
    case "interval":
      return { type, interval: 1, unit: "hour", ...ending };
    case "daily":
      return { type, time, ...ending };
    case "weekday":
      return { type, time, weekdays: ["1"], ...ending };
  }
}

interface FrequencyFieldsProps {
  readonly frequency: TaskFrequency;
  readonly error?: string | undefined;
  readonly onChange: (frequency: TaskFrequency) => void;
}

export function FrequencyFields({ frequency, error, onChange }: FrequencyFieldsProps) {
  return (
    <>
      <Field label={t.frequency()} error={error}>
        <div className={styles.frequency}>
          <SegmentedControl
            label={t.frequency()}
            value={frequency.type}
            items={TYPES.map((value) => ({ value, label: LABELS[value]() }))}
            onChange={(type) => onChange(converted(type, frequency))}
          />
          <div className={styles.line}>
            <Details frequency={frequency} onChange={onChange} />
          </div>
        </div>
      </Field>
      {frequency.type !== "once" && <End frequency={frequency} onChange={onChange} />}
    </>
  );
}

function Details({ frequency, onChange }: FrequencyFieldsProps) {
  switch (frequency.type) {
    case "once": {
      const [day = "", time = ""] = frequency.executeTime.split(" ");
      return (
        <>
          <DatePicker
            label={t.date()}
            value={day}
            onChange={(next) => onChange({ ...frequency, executeTime: `${next} ${time}` })}
          />
          <TimeField value={time} onChange={(next) => onChange({ ...frequency, executeTime: `${day} ${next}` })} />
        </>
      );
    }
    case "interval":
      return (
        <>
          <span>{t.every()}</span>
          <NumberField
            label={t.every()}
            width={88}
            min={1}
            max={MAX_INTERVAL}
            decimals={0}
            value={frequency.interval}
            onChange={(interval) => onChange({ ...frequency, interval })}
          />
          <Select
            label={t.unit()}
            width={96}
            value={frequency.unit}
            options={INTERVAL_UNITS.map((value) => ({ value, label: UNITS[value]() }))}
            onChange={(unit) => onChange({ ...frequency, unit })}
          />
        </>
      );
    case "weekday":
      return (
        <>
          <Weekdays chosen={frequency.weekdays} onChange={(weekdays) => onChange({ ...frequency, weekdays })} />
          <TimeField value={frequency.time} onChange={(time) => onChange({ ...frequency, time: `${time}:00` })} />
        </>
      );
    case "daily":
      return <TimeField value={frequency.time} onChange={(time) => onChange({ ...frequency, time: `${time}:00` })} />;
  }
}

interface WeekdaysProps {
  readonly chosen: readonly string[];
  readonly onChange: (weekdays: string[]) => void;
}

function Weekdays({ chosen, onChange }: WeekdaysProps) {
  return (
    <fieldset aria-label={t.weekdays()} className={styles.weekdays}>
      {WEEKDAYS.map((day) => {
        const isChosen = chosen.includes(day);
        const letter = WEEKDAY_LETTERS[Number(day) % 7];
        return (
          <button
            key={day}
            type="button"
            aria-pressed={isChosen}
            aria-label={`周${letter}`}
            onClick={() => onChange(WEEKDAYS.filter((one) => (one === day ? !isChosen : chosen.includes(one))))}
          >
            {letter}
          </button>
        );
      })}
    </fieldset>
  );
}

interface EndProps {
  readonly frequency: Exclude<TaskFrequency, { type: "once" }>;
  readonly onChange: (frequency: TaskFrequency) => void;
}

const endOfDay = (day: string) => timeOfText(`${day} 23:59`);

function End({ frequency, onChange }: EndProps) {
  const { endAt, ...endless } = frequency;
  return (
    <div className={styles.line}>
      <Checkbox
        label={t.hasEnd()}
        checked={endAt !== undefined}
        onChange={(hasEnd) =>
          onChange(hasEnd ? { ...frequency, endAt: endOfDay(dateText(Date.now() + 30 * DAY_MS)) } : endless)
        }
      />
      {endAt !== undefined && (
        <DatePicker
          label={t.endDate()}
          value={dateText(endAt)}
          onChange={(day) => onChange({ ...frequency, endAt: endOfDay(day) })}
        />
      )}
    </div>
  );
}
