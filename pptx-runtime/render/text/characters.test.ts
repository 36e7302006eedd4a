import { expect, test } from "vitest";
import { segments } from "./characters.ts";

test.each([
  ["grapheme", "a👨‍👩‍👧🇨🇳👍🏽é\u0301"],
  ["word", "ภาษาไทยง่ายนิดเดียว"],
] as const)("a long text is segmented by %s in short parts, with the same result as at once", (granularity, sample) => {
  const text = sample.repeat(150);
  const whole = new Intl.Segmenter(undefined, { granularity });
  let longest = 0;
  const watched: Intl.Segmenter = {
    resolvedOptions: () => whole.resolvedOptions(),
    segment(input) {
      longest = Math.max(longest, input.length);
      return whole.segment(input);
    },
  };
  expect(segments(text, watched)).toEqual(Array.from(whole.segment(text), ({ segment }) => segment));
  expect(longest).toBeLessThan(1000);
});
