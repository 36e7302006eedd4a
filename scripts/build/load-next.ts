/**
 * Makes the browser download and compile certain files together with the page, which runs them only when it imports
 * them. Their styles are loaded with the page, too: if they were loaded at the import, that would fail while the page
 * is being closed.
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
