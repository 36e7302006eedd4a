const CODE = /```[\s\S]*?```|~~~[\s\S]*?~~~|(?:```|~~~)[\s\S]*|`[^`\n]+`/;
/** On lines of its own and with a sign of mathematics in it, since `\[1\]` is an escaped citation. */
const DISPLAY = /(?<=^[ \t>]{0,12})\\\[(?=[\s\\]|.*[=^_{])((?:(?!\n\s*\n|\\\[[^\d])[^`$])+?)\\\](?=[ \t\r]*$)/;
/** Not in the target of a link, where brackets are escaped too. */
const INLINE = /(?<!\\|\]\([^\s)]{0,200})\\\(((?:(?!\\[()])[^`$\n])+)\\\)/;
const FORMULA = new RegExp([CODE, DISPLAY, INLINE].map(({ source }) => source).join("|"), "gm");

/** Many models write `\(x\)` and `\[x\]`. The text keeps its length, so that offsets into it hold. */
export function bracketsToDollars(text: string): string {
  if (!/\\[[(]/.test(text)) return text;
  return text.replace(FORMULA, (code, display?: string, inline?: string) => {
    const tex = display ?? inline;
    return tex === undefined ? code : `$$${tex}$$`;
  });
}
