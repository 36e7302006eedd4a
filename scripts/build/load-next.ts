/** Has the browser fetch and compile the file of this name with the page, which runs it only when it imports it. */
import type { Plugin } from "vite";

export function loadNext(name: string): Plugin {
  let base = "";
  return {
    name: "load-next",
    configResolved(config) {
      base = config.base;
    },
    transformIndexHtml: {
      order: "post",
      handler(_, { bundle = {} }) {
        const next = Object.values(bundle).find((file) => file.type === "chunk" && file.name === name);
        if (!next) return [];
        return [{ tag: "link", attrs: { rel: "modulepreload", href: base + next.fileName }, injectTo: "head" }];
      },
    },
  };
}
