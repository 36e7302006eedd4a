/** Validates what the page sends. The main process does so again. */
import type { z } from "zod";
import { CodedError } from "../../../shared/index.ts";
import { getRuntimeBootstrap } from "../link/bootstrap.ts";
import type { Bridge } from "../link/state.ts";

export function checked<Parsed>(schema: z.ZodType<Parsed>, value: unknown, message: string): Parsed {
  const parsed = schema.safeParse(value);
  if (parsed.success) return parsed.data;
  throw new TypeError(message);
}

/** An audience has neither attachments nor projects. */
export async function requireEditor(bridge: Bridge, service: "attachment" | "project"): Promise<void> {
  if ((await getRuntimeBootstrap(bridge)).role === "editor") return;
  throw new CodedError(`${service.toUpperCase()}_BRIDGE_UNAVAILABLE`, `The native ${service} bridge is unavailable`);
}
