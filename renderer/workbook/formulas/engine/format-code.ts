/** The short codes by which CELL tells number formats apart. */

const DATES: readonly (readonly [pattern: RegExp, code: string])[] = [
  [/h.*m.*s.*a/i, "D6"],
  [/h.*m.*a/i, "D7"],
  [/h.*m.*s/i, "D8"],
  [/h.*m/i, "D9"],
  [/d.*mmm.*y/i, "D1"],
  [/d.*mmm/i, "D2"],
  [/mmm.*y/i, "D3"],
  [/m.*d.*y|y.*m.*d|d.*m.*y/i, "D4"],
  [/m.*d|d.*m/i, "D5"],
];

interface NumberFormatDescription {
  readonly code: string;
  readonly isNegativeColored: boolean;
  readonly hasParentheses: boolean;
}

export function describeNumberFormat(pattern: string): NumberFormatDescription {
  const [positive = "", negative = ""] = pattern.split(";");
  const isNegativeColored = /\[(?!\$|[<>=hms])/i.test(negative);
  const hasParentheses = positive.includes("(");
  const marks = (isNegativeColored ? "-" : "") + (hasParentheses ? "()" : "");
  return { code: codeOf(positive) + marks, isNegativeColored, hasParentheses };
}

function codeOf(section: string): string {
  const isCurrency = /[$¥€£]/.test(section);
  // Texts, paddings, colours and currencies say nothing of the digits.
  const bare = section.replace(/"[^"]*"|\\.|_.|\*.|\[[^\]]*\]/g, "");
  const date = /[ymdhs]/i.test(bare) ? DATES.find(([parts]) => parts.test(bare)) : undefined;
  if (date) return date[1];
  const decimals = /\.([0#?]+)/.exec(bare)?.[1]?.length ?? 0;
  if (!/[0#]/.test(bare) || bare.includes("/")) return "G";
  if (/E[+-]/i.test(bare)) return `S${decimals}`;
  if (bare.includes("%")) return `P${decimals}`;
  if (isCurrency) return `C${decimals}`;
  return `${bare.includes(",") ? "," : "F"}${decimals}`;
}
