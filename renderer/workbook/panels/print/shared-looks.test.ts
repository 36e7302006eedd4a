import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { withSharedLooks } from "./shared-looks.ts";

test("cells with the same format share their style, and the name of a font is escaped in it", () => {
  const cell = (fontFamily: string) => createElement("td", { style: { fontFamily } }, "<td style>");
  const drawn = renderToStaticMarkup(
    createElement("html", {}, createElement("head"), cell('"A&B"'), cell('"A&B"'), cell('"</style>"')),
  );
  expect(withSharedLooks(drawn)).toBe(
    '<html><head><style>td.look-0{font-family:"A&B"}\ntd.look-1{font-family:"\\3c /style>"}</style></head>' +
      '<td class="look-0">&lt;td style&gt;</td><td class="look-0">&lt;td style&gt;</td><td class="look-1">&lt;td style&gt;</td></html>',
  );
});
