/**
 * Number formats read the dates of all their languages as they load, to learn which put the month first. Here each does so
 * when it is asked for.
 */
import type { Plugin } from "vite";

const FORMATS = /\/node_modules\/numfmt\/dist\/index\.js$/;
const AT_ONCE = "monthFirst: data.format?.monthFirst ?? isMonthFirst(sysdate)";
const WHEN_ASKED = `get monthFirst() {
  const value = data.format?.monthFirst ?? isMonthFirst(sysdate);
  Object.defineProperty(this, "monthFirst", { value });
  return value;
}`;

export const dateOrders: Plugin = {
  name: "date-orders",
  transform(code, id) {
    if (!FORMATS.test(id)) return undefined;
    if (!code.includes(AT_ONCE)) throw new Error("Number formats learn the order of their dates in another way now");
    return code.replace(AT_ONCE, WHEN_ASKED);
  },
};
