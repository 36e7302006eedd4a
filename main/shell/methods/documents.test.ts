import { expect, test } from "vitest";
import { documentFileName } from "./documents.ts";

test.each([
  ["三季度/华东：回顾", "三季度 华东：回顾.docx"],
  ["..\\..\\a\nb. ", "a b.docx"],
  [" ?.", "Lumaro.docx"],
  ["会".repeat(90), `${"会".repeat(60)}.docx`],
])("the document %j is saved as %j", (name, file) => expect(documentFileName(name, "docx")).toBe(file));
