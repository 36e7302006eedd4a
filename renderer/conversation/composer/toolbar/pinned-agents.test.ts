import { afterEach, expect, test, vi } from "vitest";
import { syncPinnedAgents, togglePin, usePinnedAgents } from "./pinned-agents.ts";

afterEach(() => void vi.unstubAllGlobals());

test("agents that were pinned while the backend couldn't be reached are merged with those pinned on another page", async () => {
  let [kept, isAway]: [string[], boolean] = [["a", "b"], false];
  vi.stubGlobal("fetch", async (_: string, { method, body }: RequestInit) => {
    if (isAway) throw new TypeError("Failed to fetch");
    if (method === "PUT") kept = JSON.parse(String(body)).ids;
    return Response.json(method === "PUT" ? { ok: true } : { ids: kept });
  });
  await syncPinnedAgents();
  expect(usePinnedAgents.getState()).toEqual(["a", "b"]);
  isAway = true;
  togglePin("c");
  togglePin("a");
  await syncPinnedAgents();
  expect(usePinnedAgents.getState()).toEqual(["c", "b"]);
  [kept, isAway] = [["d", "a", "b"], false];
  await syncPinnedAgents();
  expect([usePinnedAgents.getState(), kept]).toEqual([
    ["c", "d", "b"],
    ["c", "d", "b"],
  ]);
});
