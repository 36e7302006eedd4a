/** Parses PowerShell scripts for tests, without running them. */
import { createRequire } from "node:module";
import { Language, type Node, Parser } from "web-tree-sitter";

/** Returns a function that parses a script. The result has `hasError` if the script is invalid. */
export async function loadPowerShellGrammar(): Promise<(text: string) => Node> {
  await Parser.init();
  const grammar = createRequire(import.meta.url).resolve("tree-sitter-powershell/tree-sitter-powershell.wasm");
  const parser = new Parser().setLanguage(await Language.load(grammar));
  return (text) => {
    const tree = parser.parse(`${text}\n`);
    if (!tree) throw new Error("Nothing was parsed");
    return tree.rootNode;
  };
}
