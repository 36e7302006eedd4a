/**
 * Has the browser fetch and compile the file of this name with the page, which runs it only when it imports it. Its
 * styles come with the page too: fetched at the import, they would fail it where the page is just being left.
 */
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
        const link = (rel: string, file: string) =>
          ({ tag: "link", attrs: { rel, crossorigin: true, href: base + file }, injectTo: "head" }) as const;
        const styles = [...(next.viteMetadata?.importedCss ?? [])].map((file) => link("stylesheet", file));
        return [link("modulepreload", next.fileName), ...styles];
      },
    },
  };
}
