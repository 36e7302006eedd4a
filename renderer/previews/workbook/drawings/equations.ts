/** Converts equations from the format of office documents to MathML. */
import type { XmlElement } from "../../../../ooxml/portable.ts";
import type { MathPiece } from "../protocol.ts";

const DEFAULT_OPERATOR = "∫";
const HAT = "\u0302";
const TOKENS = /[\d.]+|\p{L}+|\s+|./gu;

const node = (name: string, pieces: readonly MathPiece[], attributes?: Readonly<Record<string, string>>): MathPiece =>
  attributes ? { name, pieces, attributes } : { name, pieces };
const row = (element: XmlElement | undefined) => node("mrow", piecesOf(element));

/** The value of a property such as `chr`. The attribute may have any prefix. */
const setting = (element: XmlElement, properties: string, name: string) =>
  element
    .at(properties, name)
    ?.attrs()
    .find(([attribute]) => /(^|:)val$/.test(attribute))?.[1];
const isSet = (value: string | undefined) => value !== undefined && !/^(0|off|false)$/.test(value);

function written(text: string): MathPiece[] {
  return (text.match(TOKENS) ?? []).flatMap((token) => {
    if (token.trim() === "") return [];
    if (/^[\d.]/.test(token)) return [node("mn", [token])];
    return /^\p{L}/u.test(token) ? Array.from(token, (letter) => node("mi", [letter])) : [node("mo", [token])];
  });
}

function scripts(names: readonly [both: string, below: string, above: string], base: MathPiece, element: XmlElement) {
  const [below, above] = [element.child("sub"), element.child("sup")];
  const hasBelow = below !== undefined && !isSet(setting(element, "naryPr", "subHide"));
  const hasAbove = above !== undefined && !isSet(setting(element, "naryPr", "supHide"));
  if (hasBelow && hasAbove) return node(names[0], [base, row(below), row(above)]);
  if (hasBelow) return node(names[1], [base, row(below)]);
  return hasAbove ? node(names[2], [base, row(above)]) : base;
}

const BESIDE = ["msubsup", "msub", "msup"] as const;
const OVER = ["munderover", "munder", "mover"] as const;

function operator(element: XmlElement): MathPiece[] {
  const sign = setting(element, "naryPr", "chr") ?? DEFAULT_OPERATOR;
  const isOver = setting(element, "naryPr", "limLoc") === "undOvr";
  const large = node("mo", [sign], { largeop: "true" });
  return [scripts(isOver ? OVER : BESIDE, large, element), row(element.child("e"))];
}

function delimited(element: XmlElement): MathPiece {
  const sign = (name: string, usual: string) =>
    node("mo", [setting(element, "dPr", name) ?? usual], { stretchy: "true" });
  const between = sign("sepChr", "|");
  const content = element.all("e").flatMap((one, at) => (at === 0 ? [row(one)] : [between, row(one)]));
  return node("mrow", [sign("begChr", "("), ...content, sign("endChr", ")")]);
}

const table = (rows: readonly (readonly XmlElement[])[]) =>
  node(
    "mtable",
    rows.map((cells) =>
      node(
        "mtr",
        cells.map((cell) => node("mtd", [row(cell)])),
      ),
    ),
  );

const CONVERT: Readonly<Record<string, (element: XmlElement) => MathPiece | MathPiece[]>> = {
  r: (element) => written(element.child("t")?.text ?? ""),
  f: (element) => node("mfrac", [row(element.child("num")), row(element.child("den"))]),
  sSup: (element) => scripts(BESIDE, row(element.child("e")), element),
  sSub: (element) => scripts(BESIDE, row(element.child("e")), element),
  sSubSup: (element) => scripts(BESIDE, row(element.child("e")), element),
  rad: (element) =>
    isSet(setting(element, "radPr", "degHide")) || !element.given("deg")
      ? node("msqrt", [row(element.child("e"))])
      : node("mroot", [row(element.child("e")), row(element.child("deg"))]),
  nary: operator,
  d: delimited,
  func: (element) => [row(element.child("fName")), row(element.child("e"))],
  acc: (element) => node("mover", [row(element.child("e")), node("mo", [setting(element, "accPr", "chr") ?? HAT])]),
  bar: (element) => node("mover", [row(element.child("e")), node("mo", ["¯"], { stretchy: "true" })]),
  limLow: (element) => node("munder", [row(element.child("e")), row(element.child("lim"))]),
  limUpp: (element) => node("mover", [row(element.child("e")), row(element.child("lim"))]),
  m: (element) => table(element.all("mr").map((line) => line.all("e"))),
  eqArr: (element) => table(element.all("e").map((line) => [line])),
};

/** Elements without a MathML equivalent are replaced by their content. */
function piecesOf(element: XmlElement | undefined): MathPiece[] {
  return (element?.children ?? []).flatMap((child) => {
    if (/Pr$/.test(child.name)) return [];
    return CONVERT[child.name]?.(child) ?? piecesOf(child);
  });
}

/** If there are alternatives, the first one is for programs that support equations. */
const presentIn = (element: XmlElement) =>
  element.children.flatMap((child) =>
    child.name === "AlternateContent" ? (child.children[0]?.children ?? []) : [child],
  );

function equationsIn(element: XmlElement): XmlElement[] {
  return presentIn(element).flatMap((child) => (child.name === "oMath" ? [child] : equationsIn(child)));
}

/** The equations of the shapes in a drawing, by the positions of the shapes. */
export function equationsOf(drawing: XmlElement | undefined): ReadonlyMap<number, MathPiece> {
  const anchors = drawing ? presentIn(drawing).filter(({ name }) => name.endsWith("Anchor")) : [];
  const found = new Map<number, MathPiece>();
  for (const [index, anchor] of anchors.entries()) {
    const lines = equationsIn(anchor);
    const [first] = lines;
    const pieces = lines.length > 1 ? [table(lines.map((line) => [line]))] : piecesOf(first);
    if (first) found.set(index, node("math", pieces, { display: "block" }));
  }
  return found;
}
