/** Converts TeX to an editable formula in Word. The library for formulas creates MathML, which has similar elements. */
import {
  MathAngledBrackets,
  type MathComponent,
  MathCurlyBrackets,
  MathFraction,
  MathLimitLower,
  MathLimitUpper,
  MathRadical,
  MathRoundBrackets,
  MathRun,
  MathSquareBrackets,
  MathSubScript,
  MathSubSuperScript,
  MathSuperScript,
  Math as WordMath,
  XmlComponent,
} from "docx";
import type { Element, ElementContent, Root } from "hast";
import katex from "katex";
import rehypeRaw from "rehype-raw";
import { unified } from "unified";
import { visit } from "unist-util-visit";
import { elementsIn, textOf } from "../markdown/html-tree.ts";

/** Invisible characters that only describe the structure of a formula. */
const UNSEEN = /[\u2061-\u2064\u200b]/g;

const BRACKETS = new Map([
  ["()", MathRoundBrackets],
  ["[]", MathSquareBrackets],
  ["{}", MathCurlyBrackets],
  ["⟨⟩", MathAngledBrackets],
]);

/** An element for which the library has no class. */
class FormulaPart extends XmlComponent {
  constructor(name: string, children: readonly XmlComponent[]) {
    super(name);
    this.root.push(...children);
  }
}

function matrix(table: Element): FormulaPart {
  const rows = elementsIn(table.children).map(({ children }) => {
    const cells = elementsIn(children).map((cell) => new FormulaPart("m:e", row(cell.children)));
    return new FormulaPart("m:mr", cells);
  });
  return new FormulaPart("m:m", rows);
}

function row(nodes: readonly ElementContent[]): MathComponent[] {
  const elements = elementsIn(nodes);
  const [first, last] = [elements[0], elements.at(-1)];
  const isFenced = first !== last && [first, last].every((end) => end?.properties.fence === "true");
  const Brackets = isFenced && BRACKETS.get(textOf(first) + textOf(last));
  return Brackets ? [new Brackets({ children: elements.slice(1, -1).flatMap(convert) })] : elements.flatMap(convert);
}

function convert(node: Element): MathComponent[] {
  const parts = elementsIn(node.children);
  const part = (index: number) => row(parts.slice(index, index + 1));
  switch (node.tagName) {
    case "mi":
    case "mn":
    case "mo":
    case "mtext": {
      const text = textOf(node).replace(UNSEEN, "");
      return text ? [new MathRun(text)] : [];
    }
    case "mspace":
      return [new MathRun(" ")];
    case "mrow":
    case "mstyle":
    case "mpadded":
      return row(node.children);
    case "mfrac":
      return [new MathFraction({ numerator: part(0), denominator: part(1) })];
    case "msup":
      return [new MathSuperScript({ children: part(0), superScript: part(1) })];
    case "msub":
      return [new MathSubScript({ children: part(0), subScript: part(1) })];
    case "msubsup":
      return [new MathSubSuperScript({ children: part(0), subScript: part(1), superScript: part(2) })];
    case "munder":
      return [new MathLimitLower({ children: part(0), limit: part(1) })];
    case "mover":
      return [new MathLimitUpper({ children: part(0), limit: part(1) })];
    case "munderover":
      return [
        new MathLimitUpper({
          children: [new MathLimitLower({ children: part(0), limit: part(1) })],
          limit: part(2),
        }),
      ];
    case "msqrt":
      return [new MathRadical({ children: row(node.children) })];
    case "mroot":
      return [new MathRadical({ children: part(0), degree: part(1) })];
    case "mtable":
      return [matrix(node)];
    default:
      throw new TypeError(`Word is given no ${node.tagName}`);
  }
}

/** Undefined for invalid TeX and for formulas that Word doesn't support. */
export function wordFormula(tex: string, displayMode: boolean): WordMath | undefined {
  try {
    const value = katex.renderToString(tex, { displayMode, output: "mathml", strict: "ignore" });
    const tree: Root = { type: "root", children: [{ type: "raw", value }] };
    let formula: Element | undefined;
    visit(unified().use(rehypeRaw).runSync(tree), "element", (node) => {
      if (node.tagName === "semantics") formula ??= node;
    });
    const [content] = elementsIn(formula?.children ?? []);
    return content && new WordMath({ children: convert(content) });
  } catch {
    return undefined;
  }
}
