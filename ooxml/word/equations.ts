/** Writes equations on one line, as people type them: (a+b)/2, x², √(x), ∑_(i=1)^n. */
import type { XmlElement } from "../xml/index.ts";
import { loweredText, raisedText } from "./raised.ts";

export function equationText(element: XmlElement | undefined): string {
  return inRow(element?.children ?? [], partText, "m:f");
}

/** Joins adjacent parts. Elements with this name can be fractions. */
export function inRow(
  elements: readonly XmlElement[],
  textOf: (element: XmlElement) => string,
  nameOfFractions: string,
): string {
  return elements.reduce((row, element, at) => {
    const text = textOf(element);
    // A multiplication sign is necessary: in 3/2x, x would seem to be a part of the denominator.
    if (elements[at - 1]?.name === "m:f" && /^[\p{L}(√]/u.test(text)) return `${row}·${text}`;
    const isBeside = [element, elements[at - 1]].some((one) => one?.name === nameOfFractions);
    return row + (isBeside ? separatedFraction(row, text) : text);
  }, "");
}

/** Separates a number from a fraction after it, since 3 1/2 isn't 31/2. */
export function separatedFraction(before: string, text: string): string {
  const isFraction = /^\d[\d.,]*\/\d/.test(text) || /\/\d[\d.,]*$/.test(before);
  return isFraction && /\d$/.test(before) && /^\d/.test(text) ? ` ${text}` : text;
}

export function fractionText(above: string, below: string): string {
  return `${grouped(above)}/${grouped(below)}`;
}

function partText(element: XmlElement): string {
  const part = (name: string) => equationText(element.child(name));
  const setting = (name: string) => element.child(`${element.name}Pr`)?.child(name)?.attr("m:val");
  switch (element.name) {
    case "m:t":
    case "w:t":
      return element.text;
    case "m:f":
      return setting("m:type") === "noBar"
        ? `(${part("m:num")} over ${part("m:den")})`
        : fractionText(part("m:num"), part("m:den"));
    case "m:sSup":
      return part("m:e") + raised(part("m:sup"));
    case "m:sSub":
      return part("m:e") + lowered(part("m:sub"));
    case "m:sSubSup":
      return part("m:e") + lowered(part("m:sub")) + raised(part("m:sup"));
    case "m:sPre":
      return lowered(part("m:sub")) + raised(part("m:sup")) + part("m:e");
    case "m:rad": {
      const degree = part("m:deg");
      return `${{ "": "√", "2": "√", "3": "∛", "4": "∜" }[degree] ?? `${raised(degree)}√`}(${part("m:e")})`;
    }
    case "m:nary":
      return `${setting("m:chr") ?? "∫"}${bound("_", part("m:sub"))}${bound("^", part("m:sup"))} ${part("m:e")}`;
    case "m:d": {
      const inner = element
        .all("m:e")
        .map(equationText)
        .join(setting("m:sepChr") ?? "|");
      return (setting("m:begChr") ?? "(") + inner + (setting("m:endChr") ?? ")");
    }
    case "m:func":
      return `${part("m:fName")} ${part("m:e")}`;
    case "m:limLow":
      return part("m:e") + bound("_", part("m:lim"));
    case "m:limUpp":
      return part("m:e") + bound("^", part("m:lim"));
    case "m:acc":
      return `${part("m:e")}${setting("m:chr") ?? "\u0302"}`;
    case "m:bar":
      return `${part("m:e")}\u0305`;
    case "m:m":
      return element
        .all("m:mr")
        .map((row) => row.all("m:e").map(equationText).join(", "))
        .join("; ");
    case "m:eqArr":
      return element.all("m:e").map(equationText).join("; ");
    default:
      return element.name.startsWith("m:") ? equationText(element) : "";
  }
}

/** Adds brackets around a part of a fraction, unless it is a single number, character or name. */
function grouped(text: string): string {
  return /^(?:[\d.,%]*|\p{L}\p{M}?|\p{Script=Han}+|\([^()]*\))$/u.test(text) ? text : `(${text})`;
}

function raised(text: string): string {
  return text && raisedText(text);
}

function lowered(text: string): string {
  return text && loweredText(text);
}

function bound(mark: string, text: string): string {
  return text && mark + grouped(text);
}
