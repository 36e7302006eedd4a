/** A prompt with blanks to fill in: `{{label}}`, `{{hint:label}}` and `{{file:name:type:![a,b]}}`. */
export type Placeholder =
  | { readonly type: "text"; readonly defaultText: string; readonly mode?: "hint" }
  | {
      readonly type: "file";
      readonly defaultText: string;
      readonly fileType: string;
      readonly formats: readonly string[];
      /** The formats are those that are refused. */
      readonly formatsExclude?: true;
    };

function readPlaceholder(written: string): Placeholder {
  const [, name, fileType, excluded, list = ""] = /^file:([^:]+)(?::([^:![]*))?(?::(!)?\[(.*)\])?$/.exec(written) ?? [];
  if (name) {
    const formats = list.split(",").flatMap((format) => format.trim() || []);
    return {
      type: "file",
      defaultText: name,
      fileType: fileType || "document",
      formats,
      ...(excluded && { formatsExclude: true }),
    };
  }
  if (written.startsWith("hint:")) return { type: "text", defaultText: written.slice("hint:".length), mode: "hint" };
  return { type: "text", defaultText: written };
}

/** Fixed texts and placeholders, in order. */
export function parsePromptTemplate(text: string): (string | Placeholder)[] {
  return text
    .split(/\{\{([^}\n]+)\}\}/)
    .map((piece, index) => (index % 2 === 0 ? piece : readPlaceholder(piece)))
    .filter((block) => block !== "");
}

/** Until the person touches it, a plain placeholder says its label, and the others nothing. */
export function placeholderText(placeholder: Placeholder, typed: string | null): string {
  return typed ?? (placeholder.type === "text" && !placeholder.mode ? placeholder.defaultText : "");
}

/** A template as it reads before anybody has filled it in. */
export function promptText(template: string): string {
  return parsePromptTemplate(template)
    .map((block) => (typeof block === "string" ? block : block.defaultText))
    .join("");
}
