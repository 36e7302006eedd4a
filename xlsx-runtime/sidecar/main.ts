/**
 * The process that has the workbooks' files open. It is spoken to over the channel to the program that started it, and
 * ends with that channel.
 */
import { writeFailureCode } from "../../machine/index.ts";
import { errorMessage } from "../../shared/index.ts";
import type { AnswerMessage, RequestMessage } from "./protocol.ts";
import { createSidecarService } from "./service.ts";

const service = createSidecarService();

// The program decides what a signal to all of its processes means: there may be unsaved work.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => {});
process.on("disconnect", () => process.exit());

async function answer({ id, method, request }: RequestMessage): Promise<AnswerMessage> {
  try {
    // The request is of its method's kind: both ends take their types from one table.
    return { id, answer: await service[method](request as never) };
  } catch (error) {
    // An error's cause isn't sent along.
    const code = writeFailureCode(error);
    return { id, error: { message: errorMessage(error), ...(code !== undefined && { code }) } };
  }
}

process.on("message", async (message: RequestMessage) => {
  const reply = await answer(message);
  // Nobody misses an answer when the program has just ended. Without a callback, that would be an uncaught error.
  if (process.connected) process.send?.(reply, () => {});
});
