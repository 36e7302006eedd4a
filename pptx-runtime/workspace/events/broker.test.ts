import { expect, test, vi } from "vitest";
import { EventBroker, type WorkspaceEvent } from "../index.ts";

const ACTIVITY = { kind: "mcp-activity" } as const;

function listen(broker: EventBroker, viewToken: string): WorkspaceEvent[] {
  const events: WorkspaceEvent[] = [];
  broker.register(viewToken, (event) => events.push(event));
  return events;
}

test("events are delivered asynchronously and in order, and marked for the view that shows them already", async () => {
  const broker = new EventBroker({ documentId: "doc" });
  const [own, other] = [listen(broker, "own"), listen(broker, "other")];
  broker.publish(3, "state", [
    { kind: "document-changed", payload: { fullSync: true }, projectedViewToken: "own" },
    ACTIVITY,
  ]);
  expect(own).toEqual([]);
  await broker.flush();
  const stamp = { documentId: "doc", revision: 3, stateId: "state" };
  expect(other).toStrictEqual([
    { kind: "document-changed", payload: { fullSync: true }, eventSequence: 1, ...stamp },
    { kind: "mcp-activity", eventSequence: 2, ...stamp },
  ]);
  expect(own).toStrictEqual([{ ...other[0], projected: true }, other[1]]);
});

test("a view that is 65 events behind gets one notice instead, and no further events before a full state", async () => {
  const broker = new EventBroker({ documentId: "doc" });
  const events = listen(broker, "slow");
  broker.publish(1, "state", Array(64).fill(ACTIVITY));
  await broker.flush();
  expect(events.splice(0)).toHaveLength(64);

  broker.publish(1, "state", Array(70).fill(ACTIVITY));
  await broker.flush();
  expect(events.splice(0)).toMatchObject([{ kind: "resync-required", payload: { viewToken: "slow" } }]);
  broker.publishFullState("slow", 1, "state", { canUndo: false, canRedo: false, dirty: false });
  broker.publish(1, "state", [ACTIVITY]);
  await broker.flush();
  expect(events.map(({ kind }) => kind)).toEqual(["full-state", "mcp-activity"]);
});

test("a view that can't receive events is removed, and others still get theirs", async () => {
  const broker = new EventBroker({ documentId: "doc" });
  const [sink, onDetach] = [vi.fn(() => Promise.reject(new Error("gone"))), vi.fn()];
  broker.register("broken", sink, onDetach);
  const events = listen(broker, "sound");
  broker.publish(1, "state", [ACTIVITY, ACTIVITY]);
  await broker.flush();
  expect([sink.mock.calls.length, onDetach.mock.calls.length, events.length]).toEqual([1, 1, 2]);
  expect(broker.unregister("broken")).toBe(false);
});
