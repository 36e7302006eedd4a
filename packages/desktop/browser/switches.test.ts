import { expect, test } from "vitest";
import { browserEnvironment } from "./switches.ts";

test.runIf(process.platform === "linux").each([
  [{ LANG: "C.UTF-8" }, {}],
  [{}, { LC_ALL: "C.UTF-8" }],
  [{ LANG: "xx_XX.UTF-8" }, { LC_ALL: "C.UTF-8", LANGUAGE: "xx_XX.UTF-8" }],
])("in a session with %o, the browser reads file names as UTF-8", (session, expected) => {
  const { LC_ALL, LANGUAGE } = browserEnvironment("", { PATH: process.env.PATH, ...session });
  expect({ LC_ALL, LANGUAGE }).toEqual(expected);
});
