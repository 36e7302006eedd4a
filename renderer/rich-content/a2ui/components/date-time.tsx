import { useEffect, useRef, useState } from "react";
import { twoDigits } from "../../../../shared/index.ts";
import { Button, currentLanguage, Field, IconButton, Popover, TextInput } from "../../../ui-kit/index.ts";
import { t } from "../../texts.ts";
import { INPUTS, isValidValue, momentOf, momentPartsOf } from "../inputs.ts";
import { daysAround, type MomentParts, readTypedMoment, writeMoment } from "../moments.ts";
import { type NodeProps, useBoundValue, useText } from "../surface-context.ts";
import components from "./components.module.css";
import styles from "./date-time.module.css";

const named = (day: Date, format: Intl.DateTimeFormatOptions) => day.toLocaleDateString(currentLanguage(), format);
const isSameDay = (a: Date, b?: Date) => a.toDateString() === b?.toDateString();

function Calendar({ value, onChange }: { readonly value?: Date; readonly onChange: (day: Date) => void }) {
  const [month, setMonth] = useState(value ?? new Date());
  const turn = (step: number) => setMonth(new Date(month.getFullYear(), month.getMonth() + step, 1));
  const days = daysAround(month);
  return (
    <div>
      <div className={styles.bar}>
        <IconButton icon="chevronLeft" size="sm" label={t.previousMonth()} onClick={() => turn(-1)} />
        {named(month, { year: "numeric", month: "long" })}
        <IconButton icon="chevronRight" size="sm" label={t.nextMonth()} onClick={() => turn(1)} />
      </div>
      <div className={styles.days}>
        {days.slice(0, 7).map((day) => (
          <span key={day.getDay()}>{named(day, { weekday: "narrow" })}</span>
        ))}
        {days.map((day) => (
          <button
            key={day.getTime()}
            type="button"
            className={styles.cell}
            aria-label={named(day, { dateStyle: "long" })}
            aria-pressed={isSameDay(day, value)}
            aria-current={isSameDay(day, new Date()) ? "date" : undefined}
            data-outside={day.getMonth() !== month.getMonth() || undefined}
            onClick={() => onChange(day)}
          >
            {day.getDate()}
          </button>
        ))}
      </div>
    </div>
  );
}

interface TimeColumnProps {
  readonly label: string;
  readonly count: number;
  readonly value?: number;
  readonly onChange: (value: number) => void;
}

function TimeColumn({ label, count, value, onChange }: TimeColumnProps) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const rowHeight = list.current?.firstElementChild?.clientHeight ?? 0;
    list.current?.scrollTo({ top: Math.max(0, (value ?? 0) - 2) * rowHeight, behavior: "smooth" });
  }, [value]);
  return (
    <div>
      <div className={styles.bar}>{label}</div>
      <div ref={list} className={styles.times}>
        {[...Array(count).keys()].map((number) => (
          <button
            key={number}
            type="button"
            className={styles.cell}
            aria-label={`${twoDigits(number)} ${label}`}
            aria-pressed={number === value}
            tabIndex={number === (value ?? 0) || Math.abs(number - (value ?? 0)) === 1 ? 0 : -1}
            onClick={() => onChange(number)}
          >
            {twoDigits(number)}
          </button>
        ))}
      </div>
    </div>
  );
}

const shown = (moment: Date, parts: MomentParts) => writeMoment(moment, parts).replace("T", " ");

function Picker({ initial, parts, onPick }: { initial?: Date; parts: MomentParts; onPick: (moment: Date) => void }) {
  const [draft, setDraft] = useState(initial);
  function change(edit: (moment: Date) => void) {
    const next = new Date(draft ?? new Date().setHours(0, 0, 0, 0));
    edit(next);
    setDraft(next);
  }
  const setDay = (day: Date) =>
    change((moment) => moment.setFullYear(day.getFullYear(), day.getMonth(), day.getDate()));
  return (
    <div data-density="compact">
      <div className={styles.parts}>
        {parts.date && <Calendar value={draft} onChange={setDay} />}
        {parts.time && (
          <>
            <TimeColumn
              label={t.hour()}
              count={24}
              value={draft?.getHours()}
              onChange={(hour) => change((moment) => moment.setHours(hour))}
            />
            <TimeColumn
              label={t.minute()}
              count={60}
              value={draft?.getMinutes()}
              onChange={(minute) => change((moment) => moment.setMinutes(minute))}
            />
          </>
        )}
      </div>
      <div className={styles.foot}>
        <Button variant="link" onClick={() => onPick(new Date())}>
          {t.now()}
        </Button>
        {draft && shown(draft, parts)}
        <Button variant="primary" disabled={!draft} onClick={() => draft && onPick(draft)}>
          {t.confirm()}
        </Button>
      </div>
    </div>
  );
}

export function DateTimeInput({ node }: NodeProps) {
  const [value, setValue] = useBoundValue(node, INPUTS.DateTimeInput);
  const name = useText(node.properties.label);
  const parts = momentPartsOf(node);
  const moment = momentOf(node, value);
  /** The text being typed. It is only parsed when the person has finished. */
  const [typed, setTyped] = useState<string>();
  const isWrong = typed === undefined && !isValidValue(node, value);
  function type(text: string) {
    const meant = readTypedMoment(text, parts);
    setTyped(text);
    setValue(meant ? writeMoment(meant, parts) : text.trim());
  }
  const trigger = <IconButton icon={parts.date ? "calendar" : "clock"} size="sm" label={`${name} ${t.pickDate()}`} />;
  // The line always exists. If it appeared with an error, it would move buttons while the person clicks them.
  const format = [parts.date && t.dateForm(), parts.time && t.timeForm()].filter(Boolean).join(" ");
  return (
    <Field label={name} hint={format} error={isWrong ? t.invalid() : undefined} className={components.field}>
      <div className={styles.input}>
        <TextInput
          label={name || t.pickDate()}
          aria-invalid={isWrong}
          value={typed ?? (moment ? shown(moment, parts) : value)}
          onValueChange={type}
          onBlur={() => setTyped(undefined)}
        />
        <Popover label={t.pickDate()} trigger={trigger} align="end">
          {(close) => (
            <Picker
              initial={moment}
              parts={parts}
              onPick={(picked) => {
                close();
                setTyped(undefined);
                setValue(writeMoment(picked, parts));
              }}
            />
          )}
        </Popover>
      </div>
    </Field>
  );
}
