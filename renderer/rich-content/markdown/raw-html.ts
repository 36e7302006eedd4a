/** Loaded on demand: it brings a whole HTML parser. */
import rehypeRaw from "rehype-raw";
import rehypeSanitize, { defaultSchema, type Options } from "rehype-sanitize";
import { createDialect } from "./dialect.ts";
import { remarkSanitizeIllegalHtmlTags } from "./transforms.ts";

const SCHEMA: Options = {
  ...defaultSchema,
  // These two would load addresses that nothing checks.
  tagNames: [...(defaultSchema.tagNames ?? []).filter((tag) => tag !== "picture" && tag !== "source"), "u", "mark"],
  attributes: { ...defaultSchema.attributes, code: [["className", /^language-./, "math-inline", "math-display"]] },
  protocols: { ...defaultSchema.protocols, src: ["http", "https", "data"] },
  strip: ["script", "style"],
};

export const RAW_HTML_DIALECT = createDialect([remarkSanitizeIllegalHtmlTags], [rehypeRaw, [rehypeSanitize, SCHEMA]]);
