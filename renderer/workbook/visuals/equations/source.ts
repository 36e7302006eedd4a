/** The text of an equation while it is read. */
export interface EquationSource {
  readonly src: string;
  /** The next character. */
  pos: number;
}

/** Its message is shown to whoever types the equation. */
export class EquationError extends Error {
  override readonly name = "EquationError";
}

export type StopTest = (source: EquationSource) => boolean;

export function isAt({ src, pos }: EquationSource, text: string): boolean {
  return src.startsWith(text, pos);
}

export function skipSpace(source: EquationSource): void {
  while (/\s/.test(source.src.charAt(source.pos))) source.pos++;
}

export function isAtEnd({ src, pos }: EquationSource): boolean {
  return pos >= src.length;
}

/** The character there, whole also when it takes two units. */
export function characterAt({ src, pos }: EquationSource): string {
  return String.fromCodePoint(src.codePointAt(pos) ?? 32);
}

export function cannotParse(source: EquationSource): EquationError {
  return new EquationError(`Cannot parse: "${characterAt(source)}"`);
}
