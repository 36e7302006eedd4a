/**
 * Reads text that was copied in other programs. The plain text has all words, and the HTML shows which of them are
 * emphasised.
 */
import type { LookPatch } from "../model/formatting.ts";

export interface PastedRun {
  readonly text: string;
  readonly look: LookPatch;
}

const PLAIN: LookPatch = {};
/**
 * The least difference between the channels of a colour for it to count as emphasis. Ordinary text is black or grey.
 */
const MIN_CHROMA = 32;

function emphasisColor(stated: string): string | undefined {
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  if (!stated || !context) return undefined;
  context.fillStyle = stated;
  const [, red = "", green = "", blue = ""] = /^#(..)(..)(..)$/.exec(context.fillStyle) ?? [];
  const channels = [red, green, blue].map((channel) => Number.parseInt(channel, 16));
  const isColorful = Math.max(...channels) - Math.min(...channels) >= MIN_CHROMA;
  return isColorful ? `#${red}${green}${blue}`.toUpperCase() : undefined;
}

/**
 * The look of an element. Its style takes precedence over its tag, since some programs wrap all copied text in a `b`
 * element.
 */
function lookOf(element: HTMLElement, around: LookPatch): LookPatch {
  const { style } = element;
  const is = (names: string) => element.matches(names);
  const look = { ...around };
  if (style.fontWeight) look.bold = /^(bold|bolder|[6-9]00)$/.test(style.fontWeight);
  else if (is("b, strong, h1, h2, h3, h4, h5, h6, th")) look.bold = true;
  if (style.fontStyle) look.italic = /italic|oblique/.test(style.fontStyle);
  else if (is("i, em")) look.italic = true;
  const lines = style.textDecorationLine || style.textDecoration;
  if (lines.includes("underline") || is("u, ins")) look.underline = true;
  if (lines.includes("line-through") || is("s, strike, del")) look.strike = true;
  const color = style.color || element.getAttribute("color");
  if (color) look.color = emphasisColor(color);
  const said = Object.entries(look).filter(([, value]) => value);
  return said.length > 0 ? Object.fromEntries(said) : PLAIN;
}

function runsIn(node: Node, look: LookPatch): PastedRun[] {
  if (node instanceof Text) return [{ text: node.data, look }];
  if (!(node instanceof HTMLElement) || node.matches("style, script, title")) return [];
  const own = lookOf(node, look);
  return [...node.childNodes].flatMap((child) => runsIn(child, own));
}

/**
 * Splits a text into runs by the looks in its HTML. If the HTML contains other words than the plain text, it is
 * ignored.
 */
export function pastedRuns(text: string, html: string): PastedRun[] {
  const styled = runsIn(new DOMParser().parseFromString(html, "text/html").body, PLAIN);
  const letters = styled.flatMap(({ text: part, look }) =>
    Array.from(part.replaceAll(/\s/g, ""), (letter) => ({ letter, look })),
  );
  const runs: { text: string; look: LookPatch }[] = [];
  let at = 0;
  for (const letter of text) {
    const last = runs.at(-1);
    const isSpace = /\s/.test(letter);
    const found = isSpace ? undefined : letters[at++];
    if (!isSpace && found?.letter !== letter) return [{ text, look: PLAIN }];
    // A space has the look of the word before it.
    const look = found?.look ?? last?.look ?? PLAIN;
    if (last?.look === look) last.text += letter;
    else runs.push({ text: letter, look });
  }
  return runs;
}
