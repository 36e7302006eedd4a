import { readFileSync } from "node:fs";
import { ReliabilityEventSpoolWriter } from "@quorvel/reliability";
import { expect, test } from "vitest";
import { buildRecoveryEventEnvelope, emitDesktopResourceObservation, sampleDesktopProcessResources } from "../index.ts";
import { scratchSite } from "../testing/scratch-site.ts";
import { buildLauncherStartupFailureEnvelope } from "./startup-failures.ts";

const LAUNCH = { launchId: "launch", buildVersion: "1.2" };

test("empty fields are omitted from an event", () => {
  const event = { ...LAUNCH, stage: "recovery.result", causeCode: "RECOVERY_COMPLETE" } as const;
  expect(buildRecoveryEventEnvelope({ ...event, terminal: true }).terminalOwner).toBe("system");
  const bare = buildRecoveryEventEnvelope({ ...event, terminal: false, desktopRecoveryId: "" });
  expect(["terminalOwner", "desktopRecoveryId", "payload"].filter((key) => key in bare)).toEqual([]);
  const failure = buildLauncherStartupFailureEnvelope({ ...LAUNCH, causeCode: "X", suggestion: "", logPath: "" });
  expect([failure.payload, "safeSuggestion" in failure]).toStrictEqual([{ sourceSurface: "launcher" }, false]);
});

test("a measurement that fails is null, and the others are still taken", () => {
  const sample = sampleDesktopProcessResources({
    getMemoryUsage: () => ({ rss: 7 }),
    getWindowCount: () => JSON.parse("{"),
    rendererMemory: [100_000, 50_000],
  });
  expect(Object.values(sample)).toEqual([7, null, null, 2, 153_600_000]);
  expect(sampleDesktopProcessResources().rendererCount).toBeNull();
  expect(sampleDesktopProcessResources({ rendererMemory: [] }).rendererMemoryBytes).toBe(0);
});

test("a spool gets a line for each event, is replaced when it is full, and never throws", () => {
  const site = scratchSite();
  const sample = sampleDesktopProcessResources();
  const emit = (writer: ReliabilityEventSpoolWriter, trigger: string) =>
    emitDesktopResourceObservation(writer, { ...LAUNCH, causeCode: "RESOURCE_STARTUP_COMPLETE", sample, trigger });
  const triggersIn = (path: string) =>
    readFileSync(path, "utf8")
      .trim()
      .split("\n")
      .map((line) => JSON.parse(line).payload.trigger[0]);

  const writer = new ReliabilityEventSpoolWriter({ producer: "desktop", directory: site.path("new/folder") });
  for (const trigger of ["a", "b".repeat(1 << 20), "c"]) emit(writer, trigger);
  expect([triggersIn(`${writer.path}.1`), triggersIn(writer.path)]).toEqual([["a", "b"], ["c"]]);
  expect(emit(new ReliabilityEventSpoolWriter({ producer: "desktop", directory: writer.path }), "d")).toBe(false);
});
