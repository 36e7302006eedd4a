/** Functions that other spreadsheet programs have and the engine lacks. */
import {
  BaseFunction,
  type BaseValueObject,
  BooleanValueObject,
  ErrorType,
  ErrorValueObject,
  FUNCTION_NAMES_MATH,
  FUNCTION_NAMES_TEXT,
  StringValueObject,
} from "@univerjs/engine-formula";
import { testPattern } from "./patterns.ts";
import { ofEngine } from "./registry.ts";
import { correctMultiple } from "./rounding.ts";
import { each, firstValue, textOf } from "./values.ts";

/** PERCENTOF: the share of a part in a total. */
class PercentOf extends BaseFunction {
  override minParams = 2;
  override maxParams = 2;
  // The function is copied when it is registered, and copies can't read private fields.
  readonly sum = ofEngine(FUNCTION_NAMES_MATH.SUM);

  override calculate(part: BaseValueObject, whole: BaseValueObject): BaseValueObject {
    const [share, total] = [part, whole].map((values) => this.sum?.calculate(values) as BaseValueObject | undefined);
    return share && total ? share.divided(total) : ErrorValueObject.create(ErrorType.VALUE);
  }
}

class RegexTest extends BaseFunction {
  override minParams = 2;
  override maxParams = 3;

  override calculate(text: BaseValueObject, pattern: BaseValueObject, ignoresCase?: BaseValueObject): BaseValueObject {
    const wanted = firstValue(pattern);
    if (wanted.isError()) return wanted;
    const expression = textOf(wanted);
    const anyCase = ignoresCase !== undefined && Boolean(Number(firstValue(ignoresCase).getValue()));
    return each(text, (one) => {
      if (one.isError()) return one;
      try {
        return BooleanValueObject.create(testPattern(expression, textOf(one), anyCase));
      } catch {
        return ErrorValueObject.create(ErrorType.VALUE);
      }
    });
  }
}

/**
 * DISPIMG: a picture stored in the workbook. The result is the formula itself as text, over which the picture is drawn.
 */
class PictureInCell extends BaseFunction {
  override minParams = 1;
  override maxParams = 2;

  override calculate(...given: BaseValueObject[]): BaseValueObject {
    const [name = "", ...kind] = given.map((one) => textOf(firstValue(one)));
    return StringValueObject.create(`=DISPIMG(${[`"${name}"`, ...kind].join()})`);
  }
}

export const MISSING_FUNCTIONS = [
  { name: "DISPIMG", make: () => new PictureInCell("DISPIMG") },
  {
    name: "ISO.CEILING",
    make() {
      const own = ofEngine(FUNCTION_NAMES_MATH.CEILING_PRECISE, "ISO.CEILING");
      return own && correctMultiple(own);
    },
  },
  // JIS is the Japanese name of DBCS.
  { name: "JIS", make: () => ofEngine(FUNCTION_NAMES_TEXT.DBCS, "JIS") },
  { name: "PERCENTOF", make: () => new PercentOf("PERCENTOF") },
  { name: "REGEXTEST", make: () => new RegexTest("REGEXTEST") },
];
