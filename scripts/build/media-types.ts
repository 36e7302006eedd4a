/**
 * Removes two lists of all media types from the packages for sockets, which only use them to decide about compression.
 */
import type { Plugin } from "vite";

const LISTS = /\/node_modules\/(socket|engine)\.io\/node_modules\/mime-db\/db\.json$/;

export const mediaTypes: Plugin = {
  name: "media-types",
  load: (id) => (LISTS.test(id) ? "{}" : undefined),
};
