import { expect, test } from "vitest";
import { SERVICES, type ServiceManifestEntry, validateServiceManifest } from "./manifest.ts";

test("our own manifest is valid", () => {
  expect(validateServiceManifest(SERVICES)).toEqual({ ok: true, errors: [] });
});

test.each<[Partial<ServiceManifestEntry>[], string[]]>([
  [[{ id: "", port: 3.5 }], ["service id must not be empty", "port out of range 1-65535 for (empty id): 3.5"]],
  [
    [{}, { id: "a", port: 1 }],
    ["duplicate service id: a", "duplicate port for a: 1"],
  ],
  [[{ mode: "cloud" }], ["mode must be one of 'service-host' | 'desktop' | 'external' for a: cloud"]],
  [
    [{ probe: { kind: "http", path: "x" } }, { probe: { kind: "udp" } }],
    ['probe.path must be a non-empty path starting with "/" for a: x', "probe.kind must be 'http' or 'tcp' for b: udp"],
  ],
  [
    [{ dependsOn: ["a", "z"] }],
    ["dependsOn must not reference itself for a", "dependsOn references unknown service id for a: z"],
  ],
  [[{ dependsOn: ["b"] }, { dependsOn: ["c"] }, { dependsOn: ["b"] }], ["dependsOn cycle detected: b -> c -> b"]],
])("%j is refused", (entries, errors) => {
  const sound = (index: number) => ({ id: "abc"[index]!, port: index + 1, mode: "desktop", packaged: true, notes: "" });
  const manifest = entries.map((entry, index) => ({ ...sound(index), ...entry }));
  expect(validateServiceManifest(manifest)).toEqual({ ok: false, errors });
});
