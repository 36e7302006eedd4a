import { extname } from "node:path";
import type { Plugin } from "vite";
import { PICTURES } from "./icon-addresses.ts";

async function fileOf(address: string, svg: string): Promise<{ type: string; bytes: Uint8Array }> {
  const extension = extname(address);
  if (extension === ".svg") return { type: "image/svg+xml", bytes: Buffer.from(svg) };
  const { createCanvas, loadImage } = await import("@napi-rs/canvas");
  const image = await loadImage(Buffer.from(svg));
  const canvas = createCanvas(image.width, image.height);
  canvas.getContext("2d").drawImage(image, 0, 0);
  return extension === ".png"
    ? { type: "image/png", bytes: await canvas.encode("png") }
    : { type: "image/jpeg", bytes: await canvas.encode("jpeg", 92) };
}

/** Serves the files under /icons, /images and /avatars during development, and adds them to a build. */
export function iconFiles(): Plugin {
  return {
    name: "icon-files",
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const [address = ""] = (request.url ?? "").split("?");
        const svg = PICTURES.get(address);
        if (!svg) return next();
        fileOf(address, svg).then(({ type, bytes }) => response.setHeader("Content-Type", type).end(bytes), next);
      });
    },
    /** If a page's code doesn't contain any of these folders, no files are added. */
    async generateBundle(_, bundle) {
      const asks = Object.values(bundle).some(
        (output) => output.type === "chunk" && /["'`]\.?\/(icons|images|avatars)\//.test(output.code),
      );
      for (const [address, svg] of asks ? PICTURES : []) {
        this.emitFile({ type: "asset", fileName: address.slice(1), source: (await fileOf(address, svg)).bytes });
      }
    },
  };
}
