/**
 * CHAR and CODE. Chinese characters have their GBK codes, from which people derive the first letter of the
 * pronunciation.
 */
import {
  type BaseFunction,
  type BaseValueObject,
  NumberValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { corrected } from "./corrected-functions.ts";
import type { Replacement } from "./registry.ts";
import { each, textOf } from "./values.ts";

/** The range of two-byte codes in GBK. */
const [FIRST_PAIR, LAST_PAIR] = [0x8140, 0xfefe];
const NO_CHARACTER = "\ufffd";

const decoder = new TextDecoder("gbk");

function characterOf(code: number): string | undefined {
  if (!(code >= FIRST_PAIR && code <= LAST_PAIR)) return undefined;
  const character = decoder.decode(Uint8Array.of(code >> 8, code & 0xff));
  return character.length === 1 && character !== NO_CHARACTER ? character : undefined;
}

let codes: Map<string, number> | undefined;

/** The GBK code of a character. The table of all codes is built on first use. */
function codeOf(character: string): number | undefined {
  if (!codes) {
    codes = new Map();
    for (let code = LAST_PAIR; code >= FIRST_PAIR; code--) codes.set(characterOf(code) ?? "", code);
  }
  return codes.get(character);
}

/** Makes a function use `answer`, or the engine's own result if that returns undefined. */
const answering = (answer: (value: BaseValueObject) => BaseValueObject | undefined) => (own?: BaseFunction) =>
  own &&
  corrected(own, (calculate) => (value) => each(value, (one) => answer(one) ?? (calculate(one) as BaseValueObject)));

const LAST_OF_ENGINE = 0xffff;
const LAST_CHARACTER = 0x10ffff;

export const CHARACTER_FUNCTIONS: readonly Replacement[] = [
  {
    name: "CODE",
    make: answering((text) => {
      const [first = ""] = text.isError() ? "" : textOf(text);
      const code = first > "\x7f" ? codeOf(first) : undefined;
      return code === undefined ? undefined : NumberValueObject.create(code);
    }),
  },
  {
    name: "CHAR",
    make: answering((code) => {
      const character = code.isError() ? undefined : characterOf(Math.floor(Number(code.getValue())));
      return character === undefined ? undefined : StringValueObject.create(character);
    }),
  },
  {
    name: "UNICHAR",
    make: answering((value) => {
      const code = value.isError() ? 0 : Math.floor(Number(value.getValue()));
      return code > LAST_OF_ENGINE && code <= LAST_CHARACTER
        ? StringValueObject.create(String.fromCodePoint(code))
        : undefined;
    }),
  },
];
