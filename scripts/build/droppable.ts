/**
 * Removes unused constants from modules. Our modules only declare things when they are loaded, but a bundler can't know
 * whether a call has side effects, and keeps each constant that is created by one. Most of them are schemas of
 * contracts, of which a bridge script needs only a few.
 */
import type { Plugin } from "vite";

const OWN_MODULE = /^(?!.*\/node_modules\/).*(?<!\/main)\.ts$/;

/** The kinds of expressions that can contain a call, or refer to the result of one. */
const MADE = new Set(["CallExpression", "NewExpression", "ObjectExpression", "ArrayExpression", "Identifier"]);

export const droppableConstants: Plugin = {
  name: "droppable-constants",
  enforce: "post",
  transform: {
    filter: { id: OWN_MODULE },
    handler(code) {
      const made = this.parse(code).body.flatMap((statement) => {
        const declaration = statement.type === "ExportNamedDeclaration" ? statement.declaration : statement;
        return declaration?.type === "VariableDeclaration" && declaration.kind === "const"
          ? declaration.declarations
          : [];
      });
      let marked = code;
      for (const { id, init } of made.toReversed()) {
        if (id.type !== "Identifier" || !init || !MADE.has(init.type)) continue;
        const call = `/* @__PURE__ */ (() => (${code.slice(init.start, init.end)}))()`;
        marked = marked.slice(0, init.start) + call + marked.slice(init.end);
      }
      return { code: marked, map: null };
    },
  },
};
