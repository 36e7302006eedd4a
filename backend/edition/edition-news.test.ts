import { expect, test, vi } from "vitest";
import { readSettings } from "../base/settings.ts";
import { readEditionNews } from "./edition-news.ts";

function newsOf(definition: string) {
  const distributions = JSON.stringify({ schemaVersion: 1, definitions: { orlet: definition, other: "{}" } });
  const env = { QUORVEL_DISTRIBUTION_ID: "Orlet", QUORVEL_BUNDLED_DISTRIBUTIONS_JSON: distributions };
  return readEditionNews(readSettings(env, "/build"));
}

test("an edition's definition can contain agreements and an event, which are left out if it is invalid", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const agreements = [{ title: "用户协议", url: "https://example.com/terms" }, { title: "隐私政策" }];
  expect(newsOf(JSON.stringify({ distributionId: "orlet", agreements }))).toEqual({ agreements });
  expect(newsOf(JSON.stringify({ agreements: [{ title: "a", url: "javascript:alert(1)" }] }))).toEqual({});
  expect(newsOf("{")).toEqual({});
});
