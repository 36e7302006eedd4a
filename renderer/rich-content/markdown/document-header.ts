/** Matches the header of a document: lines of `name: value` between dashes. They would be rendered as a heading. */
const HEADER = /^---(\r?\n[\p{L}\w-]+:.*\r?\n(?:.*\r?\n)*?)---(?=\r?\n|$)/u;

/** Turns the header into code. The length of the text doesn't change, so that offsets remain valid. */
export function withHeaderAsCode(source: string): string {
  return source.replace(HEADER, "```$1```");
}

/** Removes the header for exported documents, whose readers don't need it. */
export function withoutHeader(source: string): string {
  return source.replace(HEADER, "");
}
