/**
 * Has the browser fetch and compile the files of this name with the page, which runs them only when it imports them. Their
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
        const next = Object.values(bundle).filter((file) => file.type === "chunk" && file.name === name);
        const link = (rel: string, file: string) =>
          ({ tag: "link", attrs: { rel, crossorigin: true, href: base + file }, injectTo: "head" }) as const;
        const styles = new Set(next.flatMap((file) => [...(file.viteMetadata?.importedCss ?? [])]));
        return [
          ...next.map(({ fileName }) => link("modulepreload", fileName)),
          ...[...styles].map((file) => link("stylesheet", file)),
        ];
      },
    },
  };
}
