/** The markup into which an equation is written. */
import type { LimitLocation } from "./commands.ts";

export interface Scripts {
  readonly sub?: string | undefined;
  readonly sup?: string | undefined;
}

export interface Notation {
  readonly text: (text: string) => string;
  /** Upright: the names of functions, and words. */
  readonly upright: (text: string) => string;
  readonly scripts: (base: string, scripts: Scripts) => string;
  readonly fraction: (numerator: string, denominator: string) => string;
  readonly root: (radicand: string, degree: string | undefined) => string;
  readonly accent: (character: string, base: string) => string;
  readonly largeOperator: (character: string, location: LimitLocation, limits: Scripts, operand: string) => string;
  readonly delimited: (open: string, close: string, content: string) => string;
  readonly matrix: (rows: readonly (readonly string[])[]) => string;
}
