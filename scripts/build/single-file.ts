import type { Plugin } from "vite";

/**
 * Puts a page into a single file, since each further file would delay its first paint by another request to the main
 * process.
 */
export function singleFile(): Plugin {
  return {
    name: "single-file",
    enforce: "post",
    config: () => ({ build: { assetsInlineLimit: Number.POSITIVE_INFINITY } }),
    generateBundle(_, bundle) {
      const page = bundle["index.html"];
      if (page?.type !== "asset") return;
      // The replacement is a function, since the code may contain "$&" or other special patterns.
      const put = (pattern: RegExp, element: (code: string) => string) => (html: string) =>
        html.replace(pattern, (tag, name: string) => {
          const file = bundle[name];
          if (!file) return tag;
          delete bundle[name];
          return element(file.type === "chunk" ? file.code : String(file.source));
        });
      const withScript = put(
        /<script [^>]*src="\.\/([^"]+)"><\/script>/g,
        (code) => `<script type="module">${code.replace(/<\/(?=script)/gi, "<\\/")}</script>`,
      );
      const withStyles = put(/<link rel="stylesheet"[^>]* href="\.\/([^"]+)">/g, (css) => `<style>${css}</style>`);
      page.source = withStyles(withScript(String(page.source)));
    },
  };
}
