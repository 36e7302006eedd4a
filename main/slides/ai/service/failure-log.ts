/** Logs the panel's reports of runs that failed or were stopped. A report that can't be written is dropped. */
import { appendFile, mkdir, rename, stat } from "node:fs/promises";
import { join } from "node:path";
import { PROVIDER_IDS, redactSensitiveText } from "../../../../ai-core/index.ts";
import { PRIVATE_FILE_MODE } from "../../../../machine/index.ts";
import type { SlidesArgs } from "../../../../pptx-runtime/contract/index.ts";
import { ended } from "../../../../shared/index.ts";
import type { AiCall, AiService } from "./state.ts";

const MAX_FAILURE_TEXT = 20_000;
const MAX_FAILURE_LOG_BYTES = 2_000_000;

type FailureReport = SlidesArgs<"aiLogRunFailure">[0];

export function aiLogRunFailure({ service }: AiCall, report: FailureReport): Promise<void> {
  return ended(service.failureLogLock.run(() => appendRecord(service, report)));
}

async function appendRecord({ options, credentials }: AiService, report: FailureReport): Promise<void> {
  const path = join(options.userDataPath, "pptx-ai-run-failures.jsonl");
  await mkdir(options.userDataPath, { recursive: true });
  await ended(rotate(path));
  const secrets = [options.brw.apiKey(), ...(await Promise.all(PROVIDER_IDS.map((id) => credentials.get(id))))];
  // Secrets are removed before a text is shortened. Otherwise the first half of a key could remain at its end.
  const kept = (text: string, maxLength: number) => redactSensitiveText(text, secrets).slice(0, maxLength);
  const record = {
    ts: new Date().toISOString(),
    kind: report.kind,
    instruction: kept(report.instruction, MAX_FAILURE_TEXT),
    streamed: kept(report.streamed, MAX_FAILURE_TEXT),
    streamedChars: report.streamed.length,
    error: report.error && kept(report.error, 16_384),
    tools: report.tools?.slice(0, 1000).map((tool) => kept(tool, 1024)),
    durationMs: report.durationMs,
  };
  await appendFile(path, `${JSON.stringify(record)}\n`, { mode: PRIVATE_FILE_MODE });
}

async function rotate(path: string): Promise<void> {
  if ((await stat(path)).size > MAX_FAILURE_LOG_BYTES) await rename(path, `${path}.1`);
}
