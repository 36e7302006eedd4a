import { readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { TEMPLATES } from "../../backend/inspiration/template-list.ts";
import { DECKS } from "./decks.ts";
import { WORKBOOKS } from "./workbooks.ts";

test("every template has an example of the kind that it asks for", () => {
  const made = [
    ...Object.keys(DECKS).map((id) => `${id}.ppt`),
    ...Object.keys(WORKBOOKS).map((id) => `${id}.xlsx`),
    ...readdirSync(join(import.meta.dirname, "files")),
  ];
  const extensions: Readonly<Record<string, string>> = { markdown: "md", image: "svg" };
  expect(made.sort()).toEqual(TEMPLATES.map(({ id, type }) => `${id}.${extensions[type] ?? type}`).sort());
});
