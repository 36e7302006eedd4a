import type { KeyboardEvent } from "react";
import { runUnobserved, twoDigits } from "../../../shared/index.ts";
import { IconButton, Slider } from "../../ui-kit/index.ts";
import styles from "./media.module.css";
import { t } from "./texts.ts";

/** Steps of the arrow keys in seconds. The slider's own step would be too small. */
const SKIPS: Partial<Record<string, number>> = { ArrowLeft: -5, ArrowDown: -5, ArrowRight: 5, ArrowUp: 5 };

export interface PlayerSnapshot {
  readonly currentTime: number;
  readonly duration: number;
  readonly playing: boolean;
}

export function snapshotOf({ currentTime, duration, paused }: HTMLMediaElement): PlayerSnapshot {
  return { currentTime, duration: Number.isFinite(duration) ? duration : 0, playing: !paused };
}

function clockTime(time: number): string {
  const [hours, ...rest] = [time / 3600, (time / 60) % 60, time % 60].map(Math.floor);
  return [hours || [], rest.map(twoDigits)].flat().join(":");
}

interface TransportProps {
  readonly snapshot: PlayerSnapshot;
  readonly player: HTMLMediaElement;
}

export function AudioTransport({ snapshot: { currentTime, duration, playing }, player }: TransportProps) {
  const max = Math.max(duration, 0.01);
  const seek = (time: number) => {
    player.currentTime = time;
  };
  const skip = (press: KeyboardEvent) => {
    const seconds = SKIPS[press.key];
    if (!seconds) return;
    press.preventDefault();
    press.stopPropagation();
    seek(player.currentTime + seconds);
  };
  return (
    <fieldset aria-label={t.transport()} className={styles.transport} onKeyDownCapture={skip}>
      <IconButton
        size="lg"
        icon={playing ? "pause" : "play"}
        label={playing ? t.pause() : t.play()}
        className={styles.play}
        onClick={() => (playing ? player.pause() : runUnobserved(() => player.play()))}
      />
      <span>{clockTime(currentTime)}</span>
      <Slider
        label={t.progress()}
        value={Math.min(currentTime, max)}
        max={max}
        step={0.01}
        largeStep={30}
        onChange={seek}
        className={styles.progress}
      />
      <span role="timer" aria-label={t.duration()}>
        {clockTime(duration)}
      </span>
    </fieldset>
  );
}
