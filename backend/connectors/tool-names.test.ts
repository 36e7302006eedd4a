import { expect, test } from "vitest";
import { namesOf, prefixOf } from "./tool-names.ts";

test("the names of services and tools are unique, even if they are called the same", () => {
  const all = ["库存", "订单", "My  Notes", "my_notes", "Sales__DB (北京)"].map((name, at) => ({
    id: `${at}a1b2c3`,
    name,
  }));
  expect(all.map((one) => prefixOf(one, all))).toEqual([
    "connector_0a1b",
    "connector_1a1b",
    "my_notes_2a1b",
    "my_notes_3a1b",
    "sales_db",
  ]);
  const long = "x".repeat(70);
  const names = namesOf(
    "a",
    ["get.item", "get/item", "查询", long, `${long}y`].map((name) => ({ name })),
  );
  expect(names.slice(0, 3)).toEqual(["a__get_item", "a__get_item_2", "a__tool"]);
  expect(names.slice(3).map(({ length }) => length)).toEqual([64, 64]);
  expect(new Set(names).size).toBe(5);
});
