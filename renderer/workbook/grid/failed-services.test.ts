import { Injector } from "@univerjs/core";
import { expect, test } from "vitest";
import { forgetFailedServices } from "./failed-services.ts";

test("after a service of the grid couldn't be created, others still can", () => {
  forgetFailedServices();
  class Cell {
    constructor(readonly row: number) {
      if (row < 0) throw new Error("The row is gone");
    }
  }
  const injector = new Injector();
  for (let tries = 0; tries < 400; tries++) expect(() => injector.createInstance(Cell, -1)).toThrow("The row is gone");
  expect(injector.createInstance(Cell, 2).row).toBe(2);
});
