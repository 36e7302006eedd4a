/** The pet itself: a blue spirit with a golden star. The style sheet gives each activity its movements. */
import { useEffect, useId, useState } from "react";
import styles from "./creature.module.css";
import type { Activity } from "./mood.ts";
import { BODY, STAR } from "./shapes.ts";

/** Long enough for one blink. */
const STIR_MS = 5200;
const REST_MS = 15_000;

/**
 * Movement costs the processor something all day long. So a pet that only stands about, sleeps or waits for the person
 * holds still most of the time.
 */
function useRest(mayRest: boolean): boolean {
  const [isResting, setResting] = useState(false);
  useEffect(() => {
    if (!mayRest) return setResting(false);
    const timer = setTimeout(() => setResting(!isResting), isResting ? REST_MS : STIR_MS);
    return () => clearTimeout(timer);
  }, [mayRest, isResting]);
  return isResting;
}

interface CreatureProps {
  readonly activity: Activity | "held";
  /** Whether the pet has a question, whatever else it is doing. */
  readonly isAsking: boolean;
}

export function Creature({ activity, isAsking }: CreatureProps) {
  const id = useId();
  const isResting = useRest(
    activity === "standing" || activity === "sleep-loop" || (isAsking && activity === "task-loop"),
  );
  const [body, arm, glow, gift] = ["body", "arm", "glow", "gift"].map((name) => `${id}${name}`);
  return (
    <svg
      viewBox="0 0 220 150"
      className={styles.creature}
      data-activity={activity}
      data-resting={isResting}
      aria-hidden="true"
    >
      <defs>
        <radialGradient id={body} cx="38%" cy="26%" r="85%">
          <stop offset="0" stopColor="#8fc7ff" />
          <stop offset="0.45" stopColor="#4791fb" />
          <stop offset="1" stopColor="#1d4fd8" />
        </radialGradient>
        <linearGradient id={arm} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor="#5a9dfb" />
          <stop offset="1" stopColor="#2a62e2" />
        </linearGradient>
        <radialGradient id={glow}>
          <stop offset="0" stopColor="#ffd970" stopOpacity="0.6" />
          <stop offset="1" stopColor="#ffd970" stopOpacity="0" />
        </radialGradient>
        <linearGradient id={gift} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor="#ffb08a" />
          <stop offset="1" stopColor="#f07a5a" />
        </linearGradient>
      </defs>

      <ellipse className={styles.shadow} cx="110" cy="140" rx="38" ry="4.5" />

      <g className={styles.walker}>
        <g className={styles.whole}>
          <ellipse className={styles.leftFoot} cx="96" cy="136" rx="10" ry="5.5" fill="#1b47c4" />
          <ellipse className={styles.rightFoot} cx="124" cy="136" rx="10" ry="5.5" fill="#1b47c4" />
          <g className={styles.breath}>
            <g className={styles.antenna}>
              <path
                d="M110 62 C109 50 112 44 119 38"
                fill="none"
                stroke="#3f86f5"
                strokeWidth="3.5"
                strokeLinecap="round"
              />
              <circle className={styles.glow} cx="121" cy="30" r="24" fill={`url(#${glow})`} />
              <g transform="translate(121 30)">
                <path className={styles.star} d={STAR} fill="#ffd35c" />
              </g>
            </g>
            <path d={BODY} fill={`url(#${body})`} />
            <ellipse cx="91" cy="73" rx="13" ry="6.5" fill="#fff" opacity="0.28" transform="rotate(-32 91 73)" />
            <ellipse cx="110" cy="121" rx="24" ry="13" fill="#fff" opacity="0.14" />
            <g className={styles.face}>
              <g className={styles.eyes}>
                <ellipse cx="96" cy="95" rx="5.2" ry="7.2" fill="#0d1d4d" />
                <ellipse cx="124" cy="95" rx="5.2" ry="7.2" fill="#0d1d4d" />
                <circle cx="98" cy="92" r="2" fill="#fff" />
                <circle cx="126" cy="92" r="2" fill="#fff" />
              </g>
              <g className={styles.lids} fill="none" stroke="#0d1d4d" strokeWidth="2.6" strokeLinecap="round">
                <path d="M90 96 Q96 101 102 96" />
                <path d="M118 96 Q124 101 130 96" />
              </g>
              <ellipse cx="85" cy="106" rx="6" ry="3.6" fill="#ff9db0" opacity="0.6" />
              <ellipse cx="135" cy="106" rx="6" ry="3.6" fill="#ff9db0" opacity="0.6" />
              <path
                className={styles.mouth}
                d="M104 106 Q110 112 116 106"
                fill="none"
                stroke="#0d1d4d"
                strokeWidth="2.4"
                strokeLinecap="round"
              />
            </g>
            <ellipse className={styles.leftArm} cx="66" cy="112" rx="7" ry="12" fill={`url(#${arm})`} />
            <ellipse className={styles.rightArm} cx="154" cy="112" rx="7" ry="12" fill={`url(#${arm})`} />
          </g>
        </g>
      </g>

      <g className={styles.laptop}>
        <rect x="82" y="111" width="56" height="29" rx="4" fill="#e8ecf4" />
        <path d={STAR} fill="#9db4dd" transform="translate(110 125) scale(0.55)" />
        <rect x="74" y="138" width="72" height="5" rx="2.5" fill="#b9c3d6" />
      </g>

      <g className={styles.breaths} fill="#9fc4ff">
        {[
          [150, 62, 13],
          [162, 46, 17],
          [176, 28, 21],
        ].map(([x, y, size]) => (
          <text key={x} x={x} y={y} fontSize={size}>
            z
          </text>
        ))}
      </g>

      {isAsking && (
        <g className={styles.question}>
          <path
            d="M40 22 H70 Q78 22 78 30 V50 Q78 58 70 58 H66 L68 68 L56 58 H40 Q32 58 32 50 V30 Q32 22 40 22 Z"
            fill="#fff"
          />
          <text x="55" y="50" fontSize="26" textAnchor="middle" fill="#1d4fd8">
            ?
          </text>
        </g>
      )}

      <g className={styles.gift}>
        <rect x="66" y="102" width="88" height="40" rx="6" fill={`url(#${gift})`} />
        <rect x="103" y="102" width="14" height="40" fill="#ffe3a3" />
        <g className={styles.lid}>
          <rect x="60" y="88" width="100" height="18" rx="5" fill="#ff9c78" />
          <rect x="103" y="88" width="14" height="18" fill="#ffe3a3" />
          <path d="M110 88 C92 66 78 78 110 88 C128 66 142 78 110 88 Z" fill="#ffe3a3" />
        </g>
      </g>
    </svg>
  );
}
