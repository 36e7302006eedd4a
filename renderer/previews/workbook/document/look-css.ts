import type { CellLook } from "../protocol.ts";

/** None of these stands in a value that is meant well, and each could end it. */
const ENDS_VALUE = /[<>{};]/;
/** Such a picture has its kind and its coding told apart by a semicolon, within quotes. */
const HELD_PICTURE = /url\("data:image\/[\w+-]+;base64,[\w+/=]*"\)/g;

const propertyOf = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/** A class for each look: `look-0`, `look-1`… */
export function looksToCss(looks: readonly CellLook[]): string {
  const rules = looks.map((look, index) => {
    const declarations = Object.entries(look).flatMap(([name, value]) => {
      const text = typeof value === "number" ? `${value}px` : String(value);
      return ENDS_VALUE.test(text.replace(HELD_PICTURE, "")) ? [] : [`${propertyOf(name)}:${text}`];
    });
    return `.look-${index}{${declarations.join(";")}}`;
  });
  return rules.join("\n");
}
