import type { Code, Construct, State } from "micromark-util-types";

/** The tokens from which remark-math creates its nodes. */
declare module "micromark-util-types" {
  interface TokenTypeMap {
    mathText: "mathText";
    mathTextData: "mathTextData";
    mathTextSequence: "mathTextSequence";
  }
}

const [DOLLAR, BACKSLASH, BACKTICK, SPACE, ZERO, NINE] = [36, 92, 96, 32, 48, 57];

/** The tokenizer's codes for line endings are below -2. Those from -2 to 0 are tabs. */
const endsLine = (code: Code) => code === null || code < -2;
const isBlank = (code: Code) => code === null || code < 0 || code === SPACE;
const isDigit = (code: Code) => code !== null && code >= ZERO && code <= NINE;

/**
 * A formula between single dollar signs on one line. There must be no spaces within the signs, and no digit after the
 * second one. So `$5 到 $10` and `$5-$10` are prices.
 */
const dollarMath: Construct = {
  name: "dollarMath",
  /**
   * A formula can't begin within a sequence of dollar signs, since parsing from each of them would take quadratic time.
   * It can directly follow another formula.
   */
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
