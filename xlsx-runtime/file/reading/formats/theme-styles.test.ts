import { expect, test } from "vitest";
import { mainXml, smallWorkbook } from "../../../testing/small-workbook.ts";
import { openWorkbookBytes } from "../../index.ts";
import { reresolveThemeStyles } from "./theme-styles.ts";

const COLORS = ["lt1", "dk1", "lt2", "dk2", ...[1, 2, 3, 4, 5, 6].map((n) => `accent${n}`), "hlink", "folHlink"];

/** A workbook with these fonts in its theme. All colours of the theme are different. */
function themed(family: string, first: number): Uint8Array {
  const hex = (at: number) => (first + at * 0x0a1409).toString(16).padStart(6, "0");
  const colors = COLORS.map((name, at) => `<a:${name}><a:srgbClr val="${hex(at)}"/></a:${name}>`).join("");
  const fonts = ["major", "minor"].map(
    (name) => `<a:${name}Font><a:latin typeface="${family} ${name}"/><a:ea typeface=""/></a:${name}Font>`,
  );
  const theme = `<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="T"><a:themeElements>
    <a:clrScheme name="T">${colors}</a:clrScheme><a:fontScheme name="T">${fonts.join("")}</a:fontScheme></a:themeElements></a:theme>`;
  const styles = mainXml(
    "styleSheet",
    `<fonts><font><sz val="11"/><name val="Arial"/></font>
      <font><sz val="11"/><color theme="4" tint="-0.25"/><name val="Old"/><scheme val="major"/></font></fonts>
    <fills><fill/><fill><patternFill patternType="solid"><fgColor theme="7" tint="0.4"/></patternFill></fill></fills>
    <borders><border/></borders><cellXfs><xf/><xf fontId="1" fillId="1"/></cellXfs>`,
  );
  return smallWorkbook([{}], {
    parts: [
      { kind: "theme", path: "xl/theme/theme1.xml", content: theme },
      { kind: "styles", path: "xl/styles.xml", content: styles },
    ],
  });
}

test("after a change of the theme, formats are the same as when the file is opened with it", async () => {
  const [before, after] = [await openWorkbookBytes(themed("Noto", 0x102030), "a.xlsx"), themed("Lato", 0x30281f)];
  const { styles, themeColors = [], themeFonts } = (await openWorkbookBytes(after, "b.xlsx")).file;
  const changed = reresolveThemeStyles(before.file.styles, themeColors, themeFonts);
  const looks = (one: (typeof styles)[number] | undefined) => [one?.fontColor, one?.fillColor];
  expect(looks(changed[1])).toEqual(looks(styles[1]));
  expect(looks(changed[1])).not.toEqual(looks(before.file.styles[1]));
  expect(changed[1]?.fontFamily).toBe("Lato major");
  expect(changed[0]).toBe(before.file.styles[0]);
});
