/** What lies over the cells. The preview's worker loads this when a workbook has such things. */
export { Drawer } from "./drawer.ts";
