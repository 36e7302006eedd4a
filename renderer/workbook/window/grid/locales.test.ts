import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { LocaleType } from "@univerjs/core";
import { expect, test } from "vitest";
import { isRecord } from "../../../../shared/index.ts";
import { locales } from "./locales.ts";

const PACKAGES = ["ui", "sheets-ui", "sheets-formula-ui", "sheets-filter-ui", "sheets-formula", "sheets-sort-ui"];
const ASKED = /(?:\bt\(|title: |label: |placeholder: )"([a-zA-Z-]+(?:\.[\w-]+)+)"/g;
/** Menus and borders that this program doesn't offer. */
const NEVER_SHOWN = /^specialPaste\.|^sheets-ui\.borderLine\.|^ui\.ribbon\.menu$/;

test("all texts that the grid requests exist", () => {
  const textOf = (key: string) =>
    key.split(".").reduce<unknown>((all, part) => (isRecord(all) ? all[part] : undefined), locales[LocaleType.ZH_CN]);
  const asked = PACKAGES.flatMap((name) => {
    const source = readFileSync(fileURLToPath(import.meta.resolve(`@univerjs/${name}`)), "utf8");
    return [...source.matchAll(ASKED)].map(([, key = ""]) => key);
  });
  expect(asked.length).toBeGreaterThan(100);
  expect([...new Set(asked)].filter((key) => !NEVER_SHOWN.test(key) && textOf(key) === undefined)).toEqual([]);
});
