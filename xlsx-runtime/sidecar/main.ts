/**
 * The process that keeps the files of workbooks open. It communicates with the program that started it over an IPC
 * channel, and ends when this is closed.
 */
import { writeFailureCode } from "../../machine/index.ts";
import { errorMessage } from "../../shared/index.ts";
import type { AnswerMessage, RequestMessage } from "./protocol.ts";
import { createSidecarService } from "./service.ts";

const service = createSidecarService();

// Signals are ignored. The program decides when its processes end, since there may be unsaved work.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => {});
process.on("disconnect", () => process.exit());

async function answer({ id, method, request }: RequestMessage): Promise<AnswerMessage> {
  try {
    // The types of the request match its method, because both sides use the same table.
    return { id, answer: await service[method](request as never) };
  } catch (error) {
    // An error's cause isn't sent along.
    const code = writeFailureCode(error);
    return { id, error: { message: errorMessage(error), ...(code !== undefined && { code }) } };
  }
}

process.on("message", async (message: RequestMessage) => {
  const reply = await answer(message);
  // If the program has just ended, the answer can't be delivered. Without a callback, this would be an uncaught error.
  if (process.connected) process.send?.(reply, () => {});
});
