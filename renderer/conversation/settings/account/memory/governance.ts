/** Tells the person when what is remembered has been tidied up, in editions that remember. */
import { z } from "zod";
import { runUnobserved } from "../../../../../shared/index.ts";
import { toast } from "../../../../ui-kit/index.ts";
import { callBackend, offers } from "../../../backend-access/index.ts";
import { storedState } from "../../../base/index.ts";
import { t } from "./texts.ts";

const LOOK_MS = 600_000;

/** When that was last seen to have happened. */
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

/** Gives a function that ends it. */
export function followGovernance(): () => void {
  runUnobserved(look);
  const timer = setInterval(() => runUnobserved(look), LOOK_MS);
  return () => clearInterval(timer);
}
