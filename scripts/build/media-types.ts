/** The sockets' packages bring two lists of all media types, but ask their readers only about compression. */
import type { Plugin } from "vite";

const LISTS = /\/node_modules\/(socket|engine)\.io\/node_modules\/mime-db\/db\.json$/;

export const mediaTypes: Plugin = {
  name: "media-types",
  load: (id) => (LISTS.test(id) ? "{}" : undefined),
};
