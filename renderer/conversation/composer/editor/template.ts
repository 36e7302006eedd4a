/** A blank in a prompt template: `{{label}}`, `{{hint:label}}` or `{{file:name:type:![a,b]}}`. */
export type Placeholder =
  | { readonly type: "text"; readonly defaultText: string; readonly mode?: "hint" }
  | {
      readonly type: "file";
      readonly defaultText: string;
      readonly fileType: string;
      readonly formats: readonly string[];
      /** `formats` lists the formats that are refused, and not those that are accepted. */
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

/** Splits a template into its fixed texts and blanks. */
export function parsePromptTemplate(text: string): (string | Placeholder)[] {
  return text
    .split(/\{\{([^}\n]+)\}\}/)
    .map((piece, index) => (index % 2 === 0 ? piece : readPlaceholder(piece)))
    .filter((block) => block !== "");
}

/** The text of a blank. Until the person changes it, a plain blank stands for its label, and any other for nothing. */
export function placeholderText(placeholder: Placeholder, typed: string | null): string {
  return typed ?? (placeholder.type === "text" && !placeholder.mode ? placeholder.defaultText : "");
}

/** A template's text before any blank has been filled in. */
export function promptText(template: string): string {
  return parsePromptTemplate(template)
    .map((block) => (typeof block === "string" ? block : block.defaultText))
    .join("");
}
