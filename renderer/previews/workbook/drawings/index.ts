/** Drawings over the cells. The worker of the preview loads this module only for workbooks that have some. */
export { Drawer } from "./drawer.ts";
