/** Tells the person when the cloud has tidied up what it remembers, in editions with such a memory. */
import { z } from "zod";
import { runUnobserved } from "../../../../../shared/index.ts";
import { toast } from "../../../../ui-kit/index.ts";
import { callBackend, offers } from "../../../backend-access/index.ts";
import { storedState } from "../../../base/index.ts";
import { t } from "./texts.ts";

const LOOK_MS = 600_000;

/** The time of the last tidying that the person was told of. */
const useSeen = storedState("quorvel-memory-governed-at", z.string(), "");

async function look(): Promise<void> {
  if (!offers("cloudMemory")) return;
  const memory = await callBackend("memoryStatus");
  const time = memory.governance_update_at;
  if (!time || !memory.memory_extraction_enabled || !memory.memory_governance_enabled) return;
  const seen = useSeen.getState();
  if (time === seen) return;
  useSeen.setState(time, true);
  if (seen) toast(t.governanceDoneText(), { title: t.governanceDone(), tone: "success", duration: 10_000 });
}

/** Returns a function that ends the checks. */
export function followGovernance(): () => void {
  runUnobserved(look);
  const timer = setInterval(() => runUnobserved(look), LOOK_MS);
  return () => clearInterval(timer);
}
