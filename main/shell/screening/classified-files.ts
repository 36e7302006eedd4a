/**
 * Asks the endpoint security agent which files are classified, since the agent may kill a page that reads such a file.
 */
import { dirname } from "node:path";
import { z } from "zod";
import { groupBy } from "../../../shared/index.ts";
import { requestJson } from "./json-request.ts";

const AGENT = "http://127.0.0.1:32200";
const QUERY_DEADLINE_MS = 3000;

const findingSchema = z.object({
  status: z.literal("success"),
  isExistTarsel: z.literal(true),
  tarselPaths: z.array(z.string()),
});

/** Returns the paths of classified files. They are checked folder by folder. Without the agent, none is. */
export async function checkTarselFiles(paths: readonly string[], agent = AGENT): Promise<string[]> {
  const flagged: string[] = [];
  for (const [folder, group] of groupBy(paths, dirname)) {
    const classified = new Set((await classifiedIn(folder, agent)).map(normalize));
    flagged.push(...group.filter((path) => classified.has(normalize(path))));
  }
  return flagged;
}

async function classifiedIn(filePath: string, agent: string): Promise<string[]> {
  const body = JSON.stringify({ filePath, pageNo: 1, pageSize: 500 });
  const options = {
    method: "POST",
    headers: { "Content-Type": "application/json; charset=utf-8", "Content-Length": Buffer.byteLength(body) },
    // The agent sends headers that the strict parser rejects.
    insecureHTTPParser: true,
    signal: AbortSignal.timeout(QUERY_DEADLINE_MS),
  };
  const answer = await requestJson(new URL("/api/queryDirTarselPaths", agent), options, body);
  return findingSchema.safeParse(answer).data?.tarselPaths ?? [];
}

function normalize(path: string): string {
  return path.toLowerCase().replaceAll("/", "\\");
}
