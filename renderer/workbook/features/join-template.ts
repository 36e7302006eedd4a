/** Learns from examples how a text is composed of others. */

export interface JoinExample {
  readonly source: readonly string[];
  readonly output: string;
}

type JoinPart =
  { readonly kind: "literal"; readonly text: string } | { readonly kind: "field"; readonly index: number };

/** The shortest text that counts as a field, since a single letter may occur by chance. */
const MIN_FIELD_LENGTH = 2;

export const joinedBy = (template: readonly JoinPart[], source: readonly string[]): string =>
  template.map((part) => (part.kind === "literal" ? part.text : (source[part.index] ?? "").trim())).join("");

/** Derives a template from the first example. Undefined if the others don't match it. */
export function inferJoinTemplate(examples: readonly JoinExample[]): JoinPart[] | undefined {
  const [first] = examples;
  if (!first?.output) return undefined;
  const { source, output } = first;
  const fields = source
    .map((text, index) => ({ text: text.trim(), index }))
    .filter(({ text }) => text.length >= MIN_FIELD_LENGTH)
    .sort((a, b) => b.text.length - a.text.length);
  const template: JoinPart[] = [];
  for (let at = 0; at < output.length; ) {
    const field = fields.find(({ text }) => output.startsWith(text, at));
    const last = template.at(-1);
    if (field) template.push({ kind: "field", index: field.index });
    else if (last?.kind === "literal") template[template.length - 1] = { ...last, text: last.text + output[at] };
    else template.push({ kind: "literal", text: output[at] ?? "" });
    at += field?.text.length ?? 1;
  }
  const hasField = template.some(({ kind }) => kind === "field");
  return hasField && examples.every((one) => joinedBy(template, one.source) === one.output) ? template : undefined;
}
