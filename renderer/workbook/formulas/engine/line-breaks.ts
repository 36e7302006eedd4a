/** The engine takes line breaks for spaces, in texts too. So those in texts are hidden from it. */
import { LexerNode } from "@univerjs/engine-formula";

const RETURN = "\uE00D";
const FEED = "\uE00A";
// Brackets come first: within them nothing is a text.
const TEXT = /'(?:[^']|'')*'|\[[^\]]*\]|"(?:[^"]|"")*"/g;

export function maskFormulaLineBreaks(formula: string): string {
  if (!/[\r\n]/.test(formula) || formula.includes(RETURN) || formula.includes(FEED)) return formula;
  return formula.replace(TEXT, (part) =>
    part.startsWith('"') ? part.replaceAll("\r", RETURN).replaceAll("\n", FEED) : part,
  );
}

export function unmaskLineBreaks(text: string): string {
  return text.replaceAll(RETURN, "\r").replaceAll(FEED, "\n");
}

export function unmaskTree(node: LexerNode): void {
  node.setToken(unmaskLineBreaks(node.getToken()));
  node.setChildren(
    node.getChildren().map((child) => {
      if (!(child instanceof LexerNode)) return unmaskLineBreaks(child);
      unmaskTree(child);
      return child;
    }),
  );
}
