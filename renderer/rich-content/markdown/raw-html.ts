/** Support for raw HTML. It is loaded on demand, since it includes a complete HTML parser. */
import rehypeRaw from "rehype-raw";
import rehypeSanitize, { defaultSchema, type Options } from "rehype-sanitize";
import { createDialect } from "./dialect.ts";
import { remarkSanitizeIllegalHtmlTags } from "./transforms.ts";

const SCHEMA: Options = {
  ...defaultSchema,
  // These two elements could load addresses that are not checked.
  tagNames: [...(defaultSchema.tagNames ?? []).filter((tag) => tag !== "picture" && tag !== "source"), "u", "mark"],
  attributes: { ...defaultSchema.attributes, code: [["className", /^language-./, "math-inline", "math-display"]] },
  protocols: { ...defaultSchema.protocols, src: ["http", "https", "data"] },
  strip: ["script", "style"],
};

export const RAW_HTML_DIALECT = createDialect([remarkSanitizeIllegalHtmlTags], [rehypeRaw, [rehypeSanitize, SCHEMA]]);
