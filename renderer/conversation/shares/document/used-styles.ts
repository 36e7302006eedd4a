/**
 * Collects the styles that a copied document needs from the page's style sheets. Browsers leave a shorthand with a
 * variable, such as `font: var(--x)`, out of a rule's text if the same rule also sets one of its parts. In our style
 * sheets, such a part therefore needs a rule of its own.
 */
import { embedAddress } from "./embedded-resources.ts";

/**
 * Matches pseudo-elements and the states of pointer and keyboard. A selector is tested without them, since they don't
 * say whether an element exists.
 */
const TEMPORARY = /::[\w-]+(\([^)]*\))?|:(hover|active|focus(-visible|-within)?|enabled|placeholder-shown)\b/g;

function isUsed(selector: string, page: Document): boolean {
  try {
    return page.querySelector(selector.replace(TEMPORARY, "") || "*") !== null;
  } catch {
    // The selector is invalid without these parts, so it counts as used.
    return true;
  }
}

function loadedFonts(): Set<string> {
  const fonts = [...document.fonts].filter(({ status }) => status === "loaded");
  return new Set(fonts.map(({ family, style, weight }) => fontKey(family, style, weight)));
}

function fontKey(family: string, style: string, weight: string): string {
  const weights: Readonly<Record<string, string>> = { normal: "400", bold: "700", "": "400" };
  return [family.replace(/["']/g, ""), style || "normal", weights[weight] ?? weight].join();
}

/** Embeds a font. Its first source is the smallest file; the others are for older browsers. */
async function embedFont({ style, parentStyleSheet }: CSSFontFaceRule): Promise<string> {
  const address = /url\("?([^")]+)"?\)/.exec(style.getPropertyValue("src"))?.[1] ?? "";
  const embedded = await embedAddress(new URL(address, parentStyleSheet?.href ?? document.baseURI).href);
  const names = ["font-family", "font-style", "font-weight"].map((name) => `${name}:${style.getPropertyValue(name)}`);
  return embedded ? `@font-face{${names.join(";")};src:url("${embedded}")}` : "";
}

export async function usedStyles(page: Document): Promise<string> {
  const fonts = loadedFonts();
  async function textOf(rule: CSSRule): Promise<string> {
    if (rule instanceof CSSStyleRule) return isUsed(rule.selectorText, page) ? rule.cssText : "";
    if (rule instanceof CSSFontFaceRule) {
      const { style } = rule;
      const [family, slant, weight] = ["font-family", "font-style", "font-weight"].map((name) =>
        style.getPropertyValue(name),
      );
      return fonts.has(fontKey(family ?? "", slant ?? "", weight ?? "")) ? embedFont(rule) : "";
    }
    if (rule instanceof CSSGroupingRule) {
      const inner = await textsOf(rule.cssRules);
      return inner && `${rule.cssText.slice(0, rule.cssText.indexOf("{"))}{${inner}}`;
    }
    return rule instanceof CSSKeyframesRule ? "" : rule.cssText;
  }
  const textsOf = async (rules: Iterable<CSSRule>) => (await Promise.all(Array.from(rules, textOf))).join("");
  const sheets = await Promise.all(Array.from(document.styleSheets, (sheet) => textsOf(sheet.cssRules)));
  return sheets.join("\n");
}
