import { expect, test } from "vitest";
import { formatDiagnostic } from "./page-diagnostics.ts";

test.each([
  [{}, "[diagnostic] "],
  [{ kind: "blank-root", label: "8s", readyState: "complete" }, "[blank-root] [8s] ready=complete"],
  [{ kind: "resource-error", tag: "IMG", url: "https://a/b.png#ticket" }, "[resource-error] @ https://a/b.png <IMG>"],
  [
    { kind: "network-error", message: "HTTP 404 Why? docs?ticket=T", url: "/docs?T", statusCode: 404 },
    "[network-error] HTTP 404 Why? docs @ /docs status=404",
  ],
  [
    { kind: "error", source: "https://a/?code=T", line: 3, stack: "at f (https://a/?code=T&b=(c):3:14)" },
    "[error] @ https://a/:3:0 \nat f (https://a/:3:14)",
  ],
  [{ kind: "error", stack: "x".repeat(401) }, `[error] \n${"x".repeat(380)}…`],
])("a page's diagnostic becomes one entry without queries: %j", (record, entry) => {
  expect(formatDiagnostic(record)).toBe(entry);
});
