/** Writes equations as MathML, which browsers show. */
import { escapeXmlText } from "../../../../ooxml/portable.ts";
import type { Notation } from "./notation.ts";
import { parseSequence } from "./parse.ts";

const LETTER = /[A-Za-z\u0370-\u03ff\u{1d400}-\u{1d7ff}]/u;
const OPERATOR = /[-+*/=<>!,;:'()[\]{}|×÷⋅±∓∗⋆∘∙⊕⊗≤≥≠≈≡∼≃≅∝≪≫∈∉∋⊂⊆⊃⊇∪∩∖∀∃¬∧∨∂∇∠⊥∥∣→←↔⇒⇐⇔↦↑↓…⋯⋮⋱′‖⟨⟩⌊⌋⌈⌉%]/u;
const STRETCHY = /[()[\]{}|]/;

const element = (name: string, content: string) => `<${name}>${content}</${name}>`;
const row = (content: string) => element("mrow", content);

function operatorOf(character: string): string {
  const attribute = STRETCHY.test(character) ? ' stretchy="false"' : "";
  // A minus sign is as wide as a plus.
  return `<mo${attribute}>${escapeXmlText(character === "-" ? "−" : character)}</mo>`;
}

/** The MathML for a text. Without `isIdentifier`, its numbers, letters and operators are separate elements. */
export function mathmlTokens(text: string, isIdentifier = false): string {
  if (isIdentifier) return text === "" ? "" : element("mi", escapeXmlText(text));
  return (text.match(/[\d.]+|./gsu) ?? [])
    .map((token) => {
      if (/^[\d.]/.test(token)) return element("mn", token);
      if (token === " ") return "";
      if (LETTER.test(token)) return element("mi", token);
      return OPERATOR.test(token) ? operatorOf(token) : element("mtext", escapeXmlText(token));
    })
    .join("");
}

const ACCENT_SIGNS: Readonly<Record<string, string>> = {
  "\u0302": "^",
  "\u0303": "~",
  "\u0305": "¯",
  "\u20d7": "→",
  "\u0307": "˙",
  "\u0308": "¨",
};

function withScripts(names: readonly [string, string, string], base: string, sub?: string, sup?: string): string {
  const [both, below, above] = names;
  if (sub !== undefined && sup !== undefined) return element(both, row(base) + row(sub) + row(sup));
  return sub === undefined ? element(above, row(base) + row(sup ?? "")) : element(below, row(base) + row(sub));
}

const MATHML: Notation = {
  text: (text) => mathmlTokens(text),
  upright: (text) => (/^[A-Za-z]+$/.test(text) ? mathmlTokens(text, true) : element("mtext", escapeXmlText(text))),
  scripts: (base, { sub, sup }) => withScripts(["msubsup", "msub", "msup"], base, sub, sup),
  fraction: (numerator, denominator) => element("mfrac", row(numerator) + row(denominator)),
  root: (radicand, degree) =>
    degree === undefined ? element("msqrt", radicand) : element("mroot", row(radicand) + row(degree)),
  accent: (character, base) =>
    `<mover accent="true">${row(base)}<mo stretchy="false">${ACCENT_SIGNS[character] ?? character}</mo></mover>`,
  largeOperator(character, location, { sub, sup }, operand) {
    const sign = `<mo largeop="true">${character}</mo>`;
    const names =
      location === "undOvr" ? (["munderover", "munder", "mover"] as const) : (["msubsup", "msub", "msup"] as const);
    return (sub === undefined && sup === undefined ? sign : withScripts(names, sign, sub, sup)) + row(operand);
  },
  delimited(open, close, content) {
    const fence = (sign: string) => (sign ? `<mo fence="true" stretchy="true">${escapeXmlText(sign)}</mo>` : "");
    return row(fence(open) + content + fence(close));
  },
  matrix: (rows) =>
    element("mtable", rows.map((cells) => element("mtr", cells.map((cell) => element("mtd", cell)).join(""))).join("")),
};

export function equationToMathml(src: string): string {
  return `<math display="block">${row(parseSequence({ src, pos: 0 }, MATHML))}</math>`;
}
