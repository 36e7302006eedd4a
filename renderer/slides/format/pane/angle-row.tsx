import { type PointerEvent, useState } from "react";
import { deferred, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import { defineMessages, Field, followPointer, NumberField } from "../../../ui-kit/index.ts";
import { editor, inOneStep, reportFailure } from "../../editor/index.ts";
import styles from "../format.module.css";
import { normalAngle } from "../gradient.ts";
import { reporting } from "./fields.tsx";

const t = defineMessages({ angle: ["角度", "Angle"] });

const SEND_EVERY_MS = 100;
const TRAILING_SEND_MS = 120;

interface AngleRowProps {
  readonly value: number;
  readonly onChange: (angleDeg: number) => unknown;
}

/** A dial for an angle. The slide follows while it turns, and the whole turn is one step of the history. */
export function AngleRow({ value, onChange }: AngleRowProps) {
  const [turned, setTurned] = useState<number>();
  const send = reporting(onChange);

  function dragGradientAngle(press: PointerEvent<HTMLElement>) {
    const { left, top, width, height } = press.currentTarget.getBoundingClientRect();
    const released = deferred<unknown>();
    // A master's edits can't be made one step, so there only the last angle is sent.
    const isLive = !editor.getState().master;
    (isLive ? inOneStep(() => released.promise) : released.promise)
      .catch(reportFailure)
      .finally(() => setTurned(undefined));
    let angle: number | undefined;
    let sentAt = 0;
    let trailing: ReturnType<typeof setTimeout> | undefined;

    function turn({ clientX, clientY, timeStamp }: { clientX: number; clientY: number; timeStamp: number }) {
      angle = normalAngle(Math.atan2(clientY - top - height / 2, clientX - left - width / 2) / RADIANS_PER_DEGREE);
      setTurned(angle);
      clearTimeout(trailing);
      if (!isLive) return;
      if (timeStamp - sentAt > SEND_EVERY_MS) {
        sentAt = timeStamp;
        send(angle);
      } else trailing = setTimeout(send, TRAILING_SEND_MS, angle);
    }
    followPointer(press, turn, () => {
      clearTimeout(trailing);
      released.resolve(angle === undefined ? undefined : onChange(angle));
    });
  }

  const shown = turned ?? normalAngle(value);
  return (
    <Field label={t.angle()}>
      <div aria-hidden className={styles.dial} data-testid="angle-dial" onPointerDown={dragGradientAngle}>
        <span className={styles.dot} style={{ transform: `rotate(${shown}deg) translateX(6px)` }} />
      </div>
      <NumberField value={shown} step={5} decimals={0} unit="°" onChange={(angle) => send(normalAngle(angle))} />
    </Field>
  );
}
