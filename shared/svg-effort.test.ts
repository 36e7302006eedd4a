import { expect, test } from "vitest";
import { isSvgDrawable } from "./svg-effort.ts";

/** A picture in which each level uses the one before it ten times. */
function unfolding(levels: number, level: (at: number) => string): string {
  const groups = Array.from({ length: levels }, (_, at) => level(at + 1));
  return `<svg xmlns:xlink="x"><defs><rect id="l0"/>${groups.join("")}</defs><use href="#l${levels}"/></svg>`;
}
const uses = (at: number) => `<g id="l${at}">${`<use xlink:href='#l${at - 1}'/>`.repeat(10)}</g>`;
const patterns = (at: number) => `<pattern id="l${at}">${`<rect fill="url(#l${at - 1})"/>`.repeat(10)}</pattern>`;
const styled = (at: number) =>
  `<style>.f${at} { fill: url('#l${at - 1}') }</style><pattern id="l${at}">${`<rect class="f${at}"/>`.repeat(10)}</pattern>`;

test.each([
  ["shapes that name shapes", uses],
  ["patterns within patterns", patterns],
  ["patterns by style", styled],
])("%s are only drawn for a few levels", (_name, level) => {
  expect([isSvgDrawable(unfolding(3, level)), isSvgDrawable(unfolding(9, level))]).toEqual([true, false]);
});

test("a large drawing is drawable, and neither a cycle nor endless nesting stops the program", () => {
  const gradients = `<linearGradient id="a"><stop/></linearGradient>${'<path fill="url(#a)" d="M0 0"/>'.repeat(50_000)}`;
  expect(isSvgDrawable(`<svg>${gradients}</svg>`)).toBe(true);
  expect(isSvgDrawable(`<svg><g id="a"><use href="#b"/></g><g id="b"><use href="#a"/></g></svg>`)).toBe(true);
  expect(isSvgDrawable(`<svg>${"<g>".repeat(100_000)}`)).toBe(false);
});

test("the check of an SVG takes linear time", () => {
  for (const piece of ["<a ", "<style>", "<style>a", "<!--", "<a b", "<a 'b", "{", "url(", "a"]) {
    const start = performance.now();
    isSvgDrawable(`<svg ${piece.repeat(100_000)}`);
    isSvgDrawable(`<svg>${piece.repeat(100_000)}`);
    expect(performance.now() - start, piece).toBeLessThan(10_000);
  }
});
