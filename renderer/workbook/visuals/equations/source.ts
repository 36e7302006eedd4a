import { defineMessages, UserError } from "../../../ui-kit/index.ts";

/** The messages about errors in an equation. */
export const refusals = defineMessages({
  unexpectedBrace: ["多了一个 }", "Unexpected }"],
  cannotParse: ['无法识别："{character}"', 'Cannot parse: "{character}"'],
  missingOpening: ["缺少 {", "Missing {"],
  missingClosing: ["缺少 }", "Missing }"],
  missingRight: ["\\left 缺少对应的 \\right", "\\left is missing \\right"],
  unknownCommand: ["未知命令：\\{name}", "Unknown command: \\{name}"],
  unknownEnvironment: ["未知环境：{name}", "Unknown environment: {name}"],
  wrongEnd: ["{end} 与 {begin} 不匹配", "{end} does not match {begin}"],
  missingEnd: ["{begin} 缺少 {end}", "{begin} is missing {end}"],
});

/** The text of an equation while it is read. */
export interface EquationSource {
  readonly src: string;
  /** The index of the next character. */
  pos: number;
}

/** An error in an equation's text. Its message is shown in the dialog. */
export class EquationError extends UserError {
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

/** The character at the current position. It can consist of two UTF-16 units. */
export function characterAt({ src, pos }: EquationSource): string {
  return String.fromCodePoint(src.codePointAt(pos) ?? 32);
}

export function cannotParse(source: EquationSource): EquationError {
  return new EquationError(refusals.cannotParse({ character: characterAt(source) }));
}
