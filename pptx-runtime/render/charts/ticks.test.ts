import { describe, expect, it } from "vitest";
import { axisScale } from "./ticks.ts";

describe("axisScale", () => {
  // The expected minimum, maximum, step and number of ticks.
  it.each([
    ["headroom above the data", [0, 100], {}, {}, [0, 120, 20, 7]],
    ["few intervals", [0, 100], {}, { maxIntervals: 4 }, [0, 150, 50, 4]],
    ["both signs", [-30, 70], {}, {}, [-40, 80, 20, 7]],
    ["half steps", [0, 37], {}, {}, [0, 40, 5, 9]],
    ["only negative data", [-50, 0], {}, {}, [-60, 0, 10, 7]],
    ["a percent axis", [-100, 100], {}, { fixedEnds: true }, [-100, 100, 50, 5]],
    ["a fixed maximum between ticks", [0, 10], { max: 95 }, {}, [0, 95, 10, 10]],
    ["a maximum below the minimum", [0, 10], { min: 5, max: 2 }, {}, [5, 6, 0.2, 6]],
    ["a stated unit", [0, 1000], {}, { majorUnit: 10 }, [0, 1050, 10, 106]],
    ["a unit that is too fine", [0, 1000], {}, { majorUnit: 4 }, [0, 1200, 200, 7]],
    ["the legacy step", [0, 45], {}, { legacy: true }, [0, 50, 10, 6]],
    ["no headroom", [0, 100], {}, { noHeadroom: true }, [0, 100, 20, 6]],
    ["ends too large for a step to tell apart", [0, 1], { min: 1e18, max: 1e18 }, {}, [1e18, 1e18, 2e-13, 1]],
  ] as const)("%s", (_, [min, max], axis, rule, expected) => {
    const scale = axisScale({ min, max }, axis, { maxIntervals: 10, ...rule });
    expect([scale.min, scale.max, scale.step, scale.ticks.length]).toEqual(expected.map((n) => expect.closeTo(n)));
  });

  it("gives ticks without binary noise", () => {
    expect(axisScale({ min: 0, max: 0 }).ticks).toEqual([0, 0.2, 0.4, 0.6, 0.8, 1, 1.2]);
  });
});
