/** A gradient's stops on their bar, and the settings of the chosen one. */
import { type PointerEvent, useState } from "react";
import { clamp, roundTo } from "../../../../shared/index.ts";
import { defineMessages, followPointer, IconButton } from "../../../ui-kit/index.ts";
import { reportFailure } from "../../editor/index.ts";
import styles from "../format.module.css";
import { type Stop, sortedStops, stopToAdd } from "../gradient.ts";
import { opaque } from "../transparency.ts";
import { AmountRow, ColorRows } from "./fields.tsx";

const t = defineMessages({
  stop: ["渐变光圈 {n}", "Gradient stop {n}"],
  add: ["添加渐变光圈", "Add gradient stop"],
  remove: ["删除渐变光圈", "Remove gradient stop"],
  position: ["位置", "Position"],
});

const [MIN_STOPS, MAX_STOPS] = [2, 10];

const percent = (pos: number) => `${roundTo(pos * 100, 1)}%`;

export function StopRows({
  stops,
  onChange,
}: {
  readonly stops: readonly Stop[];
  readonly onChange: (stops: Stop[]) => unknown;
}) {
  const [picked, setPicked] = useState(0);
  const [dragged, setDragged] = useState<readonly Stop[]>();
  const shown = dragged ?? stops;
  const index = Math.min(picked, shown.length - 1);
  const stop = shown[index];

  /** Sends the stops. They are kept in order, so the chosen one may get another index. */
  async function send(next: readonly Stop[], chosen: Stop | undefined) {
    const sorted = sortedStops(next);
    setDragged(sorted);
    setPicked(chosen ? sorted.indexOf(chosen) : 0);
    await Promise.resolve(onChange(sorted)).catch(reportFailure);
    setDragged((now) => (now === sorted ? undefined : now));
  }
  const replace = (at: number, changed: Stop) => send(shown.with(at, changed), changed);

  function dragGradientStop(press: PointerEvent<HTMLElement>, at: number, start: Stop) {
    const track = press.currentTarget.parentElement?.getBoundingClientRect();
    if (!track) return;
    setPicked(at);
    let moved: Stop | undefined;
    followPointer(
      press,
      ({ clientX }) => {
        if (!moved && clientX === press.clientX) return;
        moved = { ...start, pos: roundTo(clamp((clientX - track.left) / track.width, 0, 1), 3) };
        setDragged(shown.with(at, moved));
      },
      () => moved && replace(at, moved),
    );
  }
  function add() {
    const added = stopToAdd(shown);
    void send([...shown, added], added);
  }

  if (!stop) return null;
  const ramp = sortedStops(shown).map(({ pos, color }) => `${color} ${percent(pos)}`);
  return (
    <>
      <div className={styles.stops}>
        <div className={styles.track} style={{ background: `linear-gradient(to right, ${ramp.join(", ")})` }}>
          {shown.map((each, at) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: a stop is known by nothing but its place in the list
              key={at}
              type="button"
              aria-label={t.stop({ n: at + 1 })}
              aria-pressed={at === index}
              className={styles.stop}
              style={{ left: percent(each.pos), background: opaque(each.color) }}
              onClick={(event) => event.detail === 0 && setPicked(at)}
              onPointerDown={(press) => dragGradientStop(press, at, each)}
            />
          ))}
        </div>
        <IconButton icon="add" size="sm" label={t.add()} disabled={shown.length >= MAX_STOPS} onClick={add} />
        <IconButton
          icon="minus"
          size="sm"
          label={t.remove()}
          disabled={shown.length <= MIN_STOPS}
          onClick={() => send(shown.toSpliced(index, 1), undefined)}
        />
      </div>
      <ColorRows color={stop.color} onChange={(change) => replace(index, { ...stop, color: change(stop.color) })} />
      <AmountRow
        label={t.position()}
        value={stop.pos * 100}
        onChange={(value) => replace(index, { ...stop, pos: value / 100 })}
      />
    </>
  );
}
