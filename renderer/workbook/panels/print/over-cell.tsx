/** Draws what extends over a cell independently of its lines of text: rotated text and diagonal borders. */
import {
  HorizontalAlign,
  type IBorderData,
  type IBorderStyleData,
  type IStyleData,
  type Nullable,
  VerticalAlign,
  WrapStrategy,
} from "@univerjs/core";
import type { ReactNode } from "react";
import { RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import { printedLine } from "./cell-css.ts";

/** The position of a whole cell relative to the part that is on this page. */
export interface WholeCell {
  readonly left: number;
  readonly width: number;
  /** Only set if some of the cell's rows are on other pages. */
  readonly top?: number;
  readonly height?: number;
}

export const OVER_CELL_CSS = `
.over, .over > div { bottom: 0; position: absolute; top: 0; }
.over { left: 0; overflow-y: clip; right: 0; }
.over svg { height: 100%; position: absolute; width: 100%; }
`;

interface OverCellProps {
  /** The whole cell, if only a part of it is on this page. */
  readonly whole: WholeCell | undefined;
  readonly children: ReactNode;
}

export function OverCell({ whole, children }: OverCellProps) {
  // At the end of a page, `contain` is used: the browser would move a box that is only clipped to a place where all of
  // it is visible.
  const overflow = whole?.height === undefined ? { overflowX: "clip" as const } : { contain: "strict" };
  return (
    <div className="over" style={whole && overflow}>
      <div style={whole ?? { left: 0, width: "100%" }}>{children}</div>
    </div>
  );
}

export const isTurned = ({ tr }: IStyleData) => Boolean(tr?.v || tr?.a);

const SIDE_PADDING = 2;

interface TurnedTextProps {
  readonly style: IStyleData;
  readonly cellHeight: number;
  readonly children: ReactNode;
}

/** The alignment: -1 for the left or top, and 1 for the right or bottom. */
type Side = -1 | 0 | 1;

function sidesOf({ ht, vt, tr }: IStyleData): readonly [across: Side, down: Side] {
  const { a: angle = 0, v: isStacked } = tr ?? {};
  // By default, rotated text is aligned as in the grid.
  const usual = isStacked ? 0 : angle === -90 || (angle > 0 && angle < 90) ? 1 : -1;
  const across = { [HorizontalAlign.LEFT]: -1, [HorizontalAlign.CENTER]: 0, [HorizontalAlign.RIGHT]: 1 } as const;
  const down = { [VerticalAlign.TOP]: -1, [VerticalAlign.MIDDLE]: 0 } as const;
  return [across[ht as keyof typeof across] ?? usual, down[vt as keyof typeof down] ?? 1];
}

export function TurnedText({ style, cellHeight, children }: TurnedTextProps) {
  const { a = 0, v: isStacked } = style.tr ?? {};
  const angle = isStacked ? 0 : a;
  const [across, down] = sidesOf(style);
  const [cosine, sine] = [Math.cos(angle * RADIANS_PER_DEGREE), Math.abs(Math.sin(angle * RADIANS_PER_DEGREE))];
  // The rotated text extends from its middle by these fractions of its width and height. Only the browser knows both
  // sizes. Since a percentage of the height always moves vertically, the horizontal part is done in a rotated
  // coordinate system.
  const steps = [
    `translate(${-50 - across * cosine * 50}%, ${-50 - down * cosine * 50}%)`,
    `rotate(90deg) translate(${-down * sine * 50}%, ${across * sine * 50}%) rotate(-90deg)`,
    `rotate(${angle}deg)`,
  ];
  const alongLine = angle < 0 ? -down : down;
  const longest = style.tb === WrapStrategy.WRAP ? cellHeight : undefined;
  return (
    <div
      style={{
        position: "absolute",
        left: `calc(${50 + across * 50}% - ${across * SIDE_PADDING}px)`,
        top: `${50 + down * 50}%`,
        width: "max-content",
        textAlign: alongLine < 0 ? "left" : alongLine > 0 ? "right" : "center",
        transform: steps.join(" "),
        ...(isStacked
          ? { writingMode: "vertical-rl", textOrientation: "upright", maxHeight: longest }
          : { maxWidth: longest }),
      }}
    >
      {children}
    </div>
  );
}

export const hasDiagonals = (borders: Nullable<IBorderData>): borders is IBorderData =>
  Boolean(borders?.tl_br?.s || borders?.bl_tr?.s);

export function Diagonals({ borders }: { readonly borders: IBorderData }) {
  return (
    <svg role="presentation">
      <Diagonal border={borders.tl_br} from="0" to="100%" />
      <Diagonal border={borders.bl_tr} from="100%" to="0" />
    </svg>
  );
}

interface DiagonalProps {
  readonly border: Nullable<IBorderStyleData>;
  /** The heights at which the line meets the left and right side of the cell. */
  readonly from: string;
  readonly to: string;
}

function Diagonal({ border, from, to }: DiagonalProps) {
  const line = printedLine(border);
  if (!line) return null;
  const { look, color } = line;
  const isDouble = look === "double";
  const width = isDouble ? 1 : line.width;
  const dashes = { dotted: `${width}`, dashed: `${3 * width}`, solid: undefined, double: undefined };
  return (isDouble ? [-1.5, 1.5] : [0]).map((aside) => (
    <line
      key={aside}
      x1={0}
      y1={from}
      x2="100%"
      y2={to}
      stroke={color}
      strokeWidth={width}
      strokeDasharray={dashes[look]}
      transform={aside ? `translate(0 ${aside})` : undefined}
    />
  ));
}
