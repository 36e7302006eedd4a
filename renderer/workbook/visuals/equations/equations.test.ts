import { expect, test } from "vitest";
import { setLanguage } from "../../../ui-kit/index.ts";
import { equationToMathml, mathmlTokens } from "./mathml.ts";
import { equationToOmml } from "./omml.ts";

const run = (text: string) => `<m:r><m:t xml:space="preserve">${text}</m:t></m:r>`;
const inOmml = (src: string) => equationToOmml(src).replace(/^<m:oMath>|<\/m:oMath>$/g, "");

test.each([
  {
    src: "x_1^2",
    omml: `<m:sSubSup><m:e>${run("x")}</m:e><m:sub>${run("1")}</m:sub><m:sup>${run("2")}</m:sup></m:sSubSup>`,
  },
  {
    src: "x^2_1",
    omml: `<m:sSubSup><m:e>${run("x")}</m:e><m:sub>${run("1")}</m:sub><m:sup>${run("2")}</m:sup></m:sSubSup>`,
  },
  { src: "^2", omml: `<m:sSup><m:e>${run("")}</m:e><m:sup>${run("2")}</m:sup></m:sSup>` },
  { src: "ab^2", omml: `${run("a")}<m:sSup><m:e>${run("b")}</m:e><m:sup>${run("2")}</m:sup></m:sSup>` },
  {
    src: "\\int{x}",
    omml: `<m:nary><m:naryPr><m:chr m:val="∫"/><m:limLoc m:val="subSup"/><m:subHide m:val="1"/><m:supHide m:val="1"/></m:naryPr><m:e>${run("x")}</m:e></m:nary>`,
  },
  {
    src: "\\begin{pmatrix}a&b\\\\c&d\\\\\\end{pmatrix}",
    omml: `<m:d><m:dPr><m:begChr m:val="("/><m:endChr m:val=")"/></m:dPr><m:e><m:m><m:mr><m:e>${run("a")}</m:e><m:e>${run("b")}</m:e></m:mr><m:mr><m:e>${run("c")}</m:e><m:e>${run("d")}</m:e></m:mr></m:m></m:e></m:d>`,
  },
])("$src for documents", ({ src, omml }) => expect(inOmml(src)).toBe(omml));

test.each([
  ["}", "Unexpected }"],
  ["a&b", 'Cannot parse: "&"'],
  ["\\begin{matrix}a\\end{cases}", "\\end{cases} does not match \\begin{matrix}"],
  ["\\begin{matrix}a&b", "\\begin{matrix} is missing \\end{matrix}"],
  ["{a", "Missing }"],
  ["\\nothing", "Unknown command: \\nothing"],
])("%s is refused", (src, message) => {
  setLanguage("en");
  expect(() => equationToOmml(src)).toThrow(message);
  expect(() => equationToMathml(src)).toThrow(message);
});

test("typed text is escaped", () => {
  expect(equationToMathml("\\text{<img src=x>}")).toContain("&lt;img");
  expect(equationToMathml("<b>")).not.toContain("<b>");
});

test("numbers are one token, and letters are separate ones", () => {
  expect(mathmlTokens("3.14x (")).toBe('<mn>3.14</mn><mi>x</mi><mo stretchy="false">(</mo>');
  expect(mathmlTokens("sin", true)).toBe("<mi>sin</mi>");
});
