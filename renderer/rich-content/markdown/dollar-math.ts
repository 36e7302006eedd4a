import type { Code, Construct, State } from "micromark-util-types";

/** The tokens that remark-math turns into its nodes. */
declare module "micromark-util-types" {
  interface TokenTypeMap {
    mathText: "mathText";
    mathTextData: "mathTextData";
    mathTextSequence: "mathTextSequence";
  }
}

const [DOLLAR, BACKSLASH, BACKTICK, SPACE, ZERO, NINE] = [36, 92, 96, 32, 48, 57];

/** The tokenizer gives line ends the codes below -2, and tabs those from there to 0. */
const endsLine = (code: Code) => code === null || code < -2;
const isBlank = (code: Code) => code === null || code < 0 || code === SPACE;
const isDigit = (code: Code) => code !== null && code >= ZERO && code <= NINE;

/**
 * A formula between single dollar signs. They must hug it, on one line, with no digit after the second one;
 * so `$5 到 $10` and `$5-$10` are prices.
 */
const dollarMath: Construct = {
  name: "dollarMath",
  /** Not within a row of signs, which would be gone over again from each of them. A formula may follow another. */
  previous(code) {
    return code !== DOLLAR || this.events.at(-1)?.[1].type === "mathText";
  },
  tokenize(effects, ok, nok) {
    let last: Code = null;
    function sign(code: Code) {
      effects.enter("mathTextSequence");
      effects.consume(code);
      effects.exit("mathTextSequence");
    }
    const closed: State = (code) => (isDigit(code) ? nok(code) : ok(code));
    const inside: State = (code) => {
      if (endsLine(code) || code === BACKTICK) return nok(code);
      if (code !== DOLLAR || last === BACKSLASH) {
        effects.consume(code);
        last = code;
        return inside;
      }
      if (isBlank(last)) return nok(code);
      effects.exit("mathTextData");
      sign(code);
      effects.exit("mathText");
      return closed;
    };
    const opened: State = (code) => {
      if (isBlank(code) || code === DOLLAR) return nok(code);
      effects.enter("mathTextData");
      return inside(code);
    };
    return (code) => {
      effects.enter("mathText");
      sign(code);
      return opened;
    };
  },
};

export const DOLLAR_MATH = { text: { [DOLLAR]: dollarMath } };
