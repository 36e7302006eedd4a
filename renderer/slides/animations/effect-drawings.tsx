/**
 * Shows what each effect does to a star, on a square of 24 units. A faint star stands for where it comes from or goes
 * to.
 */
import type { ReactNode } from "react";
import type { AnimationEffect } from "../../../pptx-runtime/contract/index.ts";

const STAR = "M0-6.5 1.75-2.2 6.4-1.9 2.8 1 4 5.5 0 3 -4 5.5 -2.8 1 -6.4-1.9 -1.75-2.2z";
const FAINT = 0.3;

interface StarProps {
  readonly x?: number;
  readonly y?: number;
  readonly size?: number;
  readonly turn?: number;
  readonly opacity?: number;
  /** Whether only the star's outline is drawn. */
  readonly isHollow?: boolean;
  readonly wide?: number;
}

function Star({ x = 12, y = 12, size = 1, turn = 0, opacity, isHollow = false, wide = 1 }: StarProps) {
  return (
    <path
      d={STAR}
      transform={`translate(${x} ${y}) rotate(${turn}) scale(${size * wide} ${size})`}
      opacity={opacity}
      vectorEffect="non-scaling-stroke"
      {...(isHollow && { fill: "none", strokeDasharray: "2 1.6" })}
    />
  );
}

const line = (d: string, opacity = 1) => <path d={d} fill="none" strokeWidth={1.5} opacity={opacity} />;
const arrow = (x: number, y: number, turn: number) => (
  <path
    d="M-2.4 0h4.8M.4-2 2.4 0 .4 2"
    fill="none"
    strokeWidth={1.4}
    transform={`translate(${x} ${y}) rotate(${turn})`}
  />
);

/** A star in the middle of an effect: the part between two heights is visible, and the rest is faint. */
function Revealed({ from, to }: { readonly from: number; readonly to: number }) {
  return (
    <>
      <Star size={1.35} opacity={FAINT} />
      <g style={{ clipPath: `inset(${(from / 24) * 100}% 0 ${(1 - to / 24) * 100}% 0)` }}>
        <rect width="24" height="24" fill="none" stroke="none" />
        <Star size={1.35} />
      </g>
    </>
  );
}

export const DRAWINGS: Readonly<Record<AnimationEffect, ReactNode>> = {
  appear: <Star size={1.35} />,
  fade: (
    <>
      <Star x={7} size={0.95} opacity={0.2} />
      <Star x={11} size={0.95} opacity={0.45} />
      <Star x={16} size={0.95} />
    </>
  ),
  flyIn: (
    <>
      <Star y={8.5} />
      {line("M8 17v3.5M12 16v5.5M16 17v3.5", 0.55)}
    </>
  ),
  wipe: <Revealed from={12} to={24} />,
  wipeDown: <Revealed from={0} to={12} />,
  splitIn: <Revealed from={8} to={15} />,
  bounce: (
    <>
      <Star x={16.5} y={14} size={0.9} />
      {line("M2 20Q5 3 8.5 20Q10.5 11 13 19", 0.55)}
    </>
  ),
  flipIn: (
    <>
      <Star wide={0.45} size={1.2} />
      {line("M4.5 7.5Q2 12 4.5 16.5M19.5 7.5Q22 12 19.5 16.5", 0.55)}
    </>
  ),
  zoom: (
    <>
      <Star size={1.6} isHollow />
      <Star size={0.75} />
    </>
  ),
  pulse: (
    <>
      <Star size={1.65} opacity={FAINT} />
      <Star size={1.1} />
    </>
  ),
  spin: (
    <>
      <Star size={0.85} />
      {line("M20.5 12a8.5 8.5 0 1 1-3-6.5", 0.75)}
      {line("M17.9 2.2v3.6h-3.6", 0.75)}
    </>
  ),
  grow: (
    <>
      <Star size={0.85} />
      {arrow(18.6, 5.4, -45)}
      {arrow(5.4, 5.4, -135)}
      {arrow(18.6, 18.6, 45)}
      {arrow(5.4, 18.6, 135)}
    </>
  ),
  teeter: (
    <>
      <Star size={1.25} turn={-18} opacity={FAINT} />
      <Star size={1.25} turn={14} />
    </>
  ),
  disappear: <Star size={1.35} isHollow />,
  fadeOut: (
    <>
      <Star x={17} size={0.95} opacity={0.2} />
      <Star x={13} size={0.95} opacity={0.45} />
      <Star x={8} size={0.95} />
    </>
  ),
  flyOut: (
    <>
      <Star y={15.5} />
      {line("M8 3.5V7M12 2.5V8M16 3.5V7", 0.55)}
    </>
  ),
  wipeOut: <Revealed from={13} to={24} />,
  shrink: (
    <>
      <Star size={1.6} opacity={FAINT} />
      <Star size={0.75} turn={-30} />
    </>
  ),
  zoomOut: (
    <>
      <Star size={0.7} />
      {arrow(18.6, 5.4, 135)}
      {arrow(5.4, 5.4, 45)}
      {arrow(18.6, 18.6, -135)}
      {arrow(5.4, 18.6, -45)}
    </>
  ),
  motionPath: (
    <>
      <Star x={17} y={7} size={0.85} />
      <path d="M3 20Q4 12 9 14T14.5 11" fill="none" strokeWidth={1.6} strokeDasharray="2 2.6" />
    </>
  ),
};
