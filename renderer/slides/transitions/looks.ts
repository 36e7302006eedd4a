/** Paints each transition from pictures of two slides. The directions are those that are written to the file. */
import type { TransitionKind } from "../../../pptx-runtime/contract/index.ts";

interface Moment {
  readonly ctx: CanvasRenderingContext2D;
  readonly w: number;
  readonly h: number;
  /** The progress, from 0 to 1. */
  readonly p: number;
  /** Paints the old slide, moved by so much. `to` does the same with the new one. */
  readonly from: (x?: number, y?: number) => void;
  readonly to: (x?: number, y?: number) => void;
}

type Look = (moment: Moment) => void;

const DISSOLVE_COLUMNS = 48;
const DISSOLVE_ROWS = 27;

/** A transition that shows the new slide within an outline. */
const through =
  (outline: Look): Look =>
  (moment) => {
    moment.from();
    moment.ctx.beginPath();
    outline(moment);
    moment.ctx.clip();
    moment.to();
  };

export const LOOKS = {
  fade({ ctx, p, from, to }) {
    from();
    ctx.globalAlpha = p;
    to();
  },
  push({ h, p, from, to }) {
    from(0, -p * h);
    to(0, (1 - p) * h);
  },
  wipe: through(({ ctx, w, h, p }) => ctx.rect((1 - p) * w, 0, w, h)),
  split: through(({ ctx, w, h, p }) => ctx.rect(0, ((1 - p) * h) / 2, w, p * h)),
  circle: through(({ ctx, w, h, p }) => ctx.arc(w / 2, h / 2, (p * Math.hypot(w, h)) / 2, 0, 2 * Math.PI)),
  cover({ w, p, from, to }) {
    from();
    to((1 - p) * w);
  },
  pull({ w, p, from, to }) {
    to();
    from(-p * w);
  },
  dissolve: through(({ ctx, w, h, p }) => {
    const [across, down] = [w / DISSOLVE_COLUMNS, h / DISSOLVE_ROWS];
    for (let cell = 0; cell < DISSOLVE_COLUMNS * DISSOLVE_ROWS; cell++) {
      if (scatter(cell) >= p) continue;
      ctx.rect((cell % DISSOLVE_COLUMNS) * across, Math.floor(cell / DISSOLVE_COLUMNS) * down, across, down);
    }
  }),
  zoom({ ctx, w, h, p, from, to }) {
    from();
    ctx.globalAlpha = Math.min(2 * p, 1);
    ctx.transform(p, 0, 0, p, ((1 - p) * w) / 2, ((1 - p) * h) / 2);
    to();
  },
} satisfies Record<Exclude<TransitionKind, "none" | "morph" | "random">, Look>;

/** Chooses a transition. The same seed always gives the same one, so that the presenter and the audience see alike. */
export function randomLook(seed: number): Look {
  const looks = Object.values(LOOKS);
  return looks[Math.floor(scatter(seed) * looks.length)] ?? LOOKS.fade;
}

/** A number between 0 and 1 that looks random, but is always the same for a seed. */
function scatter(seed: number): number {
  return Math.abs(Math.sin(seed * 12.9898 + 1) * 43_758.5453) % 1;
}
