import { expect, test } from "vitest";
import { PptOpenGrantBroker } from "./open-grants.ts";

test("a grant can be used once within a minute, and expired ones are removed", () => {
  const grants = new PptOpenGrantBroker();
  const [first, second] = [grants.issue("/a.pptx", 0), grants.issue("/b.pptx", 0)];
  expect(grants.consume(first, 60_000)).toBe("/a.pptx");
  expect(() => grants.consume(first, 0)).toThrow("already consumed");
  expect(() => grants.consume(second, 60_001)).toThrow("expired");
  for (let issued = 0; issued < 1024; issued++) grants.issue("/c.pptx", 0);
  expect(() => grants.issue("/d.pptx", 60_000)).toThrow("capacity reached");
  expect(grants.consume(grants.issue("/d.pptx", 60_001), 60_001)).toBe("/d.pptx");
});
